import { EditorView as CodeView } from '@codemirror/view';
import type { Editor } from '@tiptap/core';
import { NodeSelection, TextSelection } from '@tiptap/pm/state';
import { useEffect } from 'react';
import { matchesShortcut } from '../../../commands/keyboardShortcuts';
import { loadedText } from '../../../drafts/openTexts';
import { type FindCallbacks, useFindReplaceStore } from '../../../find-bar/useFindReplaceStore';
import { TAKE_FOCUS } from '../../../focus/useTabFocusStore';
import { FROM_CODE_EDITOR } from '../code/boundToBlock';
import { ensureCodeEditor, focusSelection } from '../code/codeEditors';
import { drawBlockNow } from '../views/blockView';
import { scrollerOf } from '../views/scrollerOf';
import { findStateOf, setFind } from './findHighlight';
import { isSameQuery, openQuery } from './findInText';
import { type FindMatch, positionOf } from './findMatchesInDocument';
import { findTarget } from './findTarget';
import { onLinkedSourceRead } from './linkedContent';
import { replaceMatches } from './replaceMatches';

const bar = useFindReplaceStore;
/** Blocks get their true height, and previews their content, only after they have been scrolled to. */
const SETTLE_MS = 200;

/** Has the find bar work on a document. */
class FindSession implements FindCallbacks {
  private frame = 0;
  private hasMovedCursor = false;

  constructor(private readonly editor: Editor) {}

  private get found() {
    return findStateOf(this.editor.state);
  }

  /** Marks the first match and leaves the cursor alone, unless find in files has chosen one. */
  followBar(): void {
    const query = openQuery(bar.getState());
    if (!isSameQuery(query, this.found.query)) setFind(this.editor.view, query, 0);
    const { targetMatchIndex, targetLine, targetCol, targetPath } = bar.getState();
    const { source, tabId = '' } = this.editor.storage;
    const isHere = targetPath === null || targetPath === source;
    if (!query || targetMatchIndex === null || !isHere) return;
    bar.setState({ targetMatchIndex: null, targetLine: null, targetCol: null, targetPath: null });
    const { matches } = this.found;
    const place = { line: targetLine ?? 1, col: targetCol ?? 1 };
    const target = findTarget(matches, loadedText(tabId) ?? '', place, this.editor.schema);
    this.goToMatch(target < 0 ? Math.min(targetMatchIndex, matches.length - 1) : target);
  }

  /** The focus stays in the bar, where the next Enter is meant for it. */
  private goToMatch(index: number): void {
    const { query, matches } = this.found;
    const match = matches[index];
    if (!match) return;
    const { view } = this.editor;
    const { kind, pos, from, to } = match;
    const { tr, doc } = view.state;
    const code = kind === 'code' ? ensureCodeEditor(view, pos) : null;
    if (kind === 'linked') drawBlockNow(view.nodeDOM(pos));
    tr.setSelection(
      kind === 'text' ? TextSelection.create(doc, pos + from, pos + to) : NodeSelection.create(doc, pos),
    );
    setFind(view, query, index, tr.setMeta(FROM_CODE_EDITOR, true));
    this.hasMovedCursor = true;
    if (code && to <= code.state.doc.length) {
      code.dispatch({ selection: { anchor: from, head: to }, effects: CodeView.scrollIntoView(from) });
    }
    // Stepping with the keys from inside the document, whose next letter must replace what is selected.
    if (view.dom.contains(document.activeElement)) focusSelection(view);
    this.reveal(match, performance.now() + SETTLE_MS, true);
  }

  private reveal(match: FindMatch, until: number, isFirst = false): void {
    cancelAnimationFrame(this.frame);
    const { view } = this.editor;
    const scroller = scrollerOf(view);
    const element = view.dom.querySelector('.find-current-match') ?? view.nodeDOM(match.pos);
    if (!scroller || !(element instanceof Element)) return;
    const [box, frame] = [element.getBoundingClientRect(), scroller.getBoundingClientRect()];
    if (isFirst || box.top < frame.top || box.bottom > frame.bottom) {
      scroller.scrollTop += box.top + box.height / 2 - (frame.top + frame.height / 2);
    }
    if (performance.now() < until) this.frame = requestAnimationFrame(() => this.reveal(match, until));
  }

  private step(direction: -1 | 1): void {
    const { matches, current } = this.found;
    this.goToMatch((Math.max(current, direction < 0 ? 0 : -1) + direction + matches.length) % matches.length);
  }

  onFindNext = () => this.step(1);
  onFindPrevious = () => this.step(-1);

  getStatus = (): string => {
    const { query, matches, current } = this.found;
    if (!query) return '';
    if (matches.length === 0) return 'No results';
    if (current >= 0) return `${current + 1} of ${matches.length}`;
    return matches.length === 1 ? '1 result' : `${matches.length} results`;
  };

  onReplace = (): void => {
    const { matches, current } = this.found;
    const match = matches[current];
    if (!match || !this.editor.isEditable) return;
    const { replaceTerm } = bar.getState();
    const tr = replaceMatches(this.editor.state.tr, [match], replaceTerm);
    if (!tr.docChanged) {
      this.step(1);
      return;
    }
    this.editor.view.dispatch(tr);
    // Behind the replacement, which may hold the term itself.
    const end = match.from + replaceTerm.length;
    const next = this.found.matches.findIndex((other) =>
      match.kind === 'text'
        ? positionOf(other) >= match.pos + end
        : other.pos > match.pos || (other.pos === match.pos && other.from >= end),
    );
    this.goToMatch(Math.max(0, next));
  };

  onReplaceAll = (): void => {
    const { editor } = this;
    const { query, matches } = this.found;
    if (matches.length === 0 || !editor.isEditable) return;
    setFind(editor.view, query, -1, replaceMatches(editor.state.tr, matches, bar.getState().replaceTerm));
    if (this.found.matches.length > 0) return;
    if (editor.state.selection instanceof TextSelection)
      editor.commands.setTextSelection(editor.state.selection.to);
    focusSelection(editor.view);
  };

  onClose = (): void => {
    bar.setState({ isOpen: false, showReplace: false, isUnifiedSearchActive: false });
    const { view } = this.editor;
    if (!view.dom.contains(document.activeElement)) {
      if (this.hasMovedCursor) focusSelection(view);
      else view.dom.dispatchEvent(new Event(TAKE_FOCUS));
    }
    this.hasMovedCursor = false;
  };

  readonly pressKey = (event: KeyboardEvent): void => {
    const { target } = event;
    if (target instanceof Element && target.closest('.txt-editor, .xterm, [role="dialog"], [role="menu"]'))
      return;
    const { isOpen, requestOpenSearchPanel } = bar.getState();
    if (event.key === 'Escape' && isOpen) {
      bar.setState({
        isOpen: false,
        showReplace: false,
        isUnifiedSearchActive: false,
        term: '',
        replaceTerm: '',
      });
    }
    if (event.defaultPrevented) return;
    const showReplace = matchesShortcut('FindAndReplace', event);
    if (showReplace || matchesShortcut('Find', event)) {
      bar.setState({ showReplace, isUnifiedSearchActive: true });
      requestOpenSearchPanel();
    } else if (isOpen && matchesShortcut('FindNext', event)) this.step(1);
    else if (isOpen && matchesShortcut('FindPrev', event)) this.step(-1);
    else return;
    event.preventDefault();
  };

  /** Gives back what ends it. */
  connect(): () => void {
    const { editor } = this;
    let status = '';
    const tellStatus = () => {
      if (status === this.getStatus()) return;
      status = this.getStatus();
      bar.getState().bumpStatusTick();
    };
    editor.on('transaction', tellStatus);
    bar.getState().registerSearchCallbacks(this);
    const release = bar.subscribe(({ term, replaceTerm, useMultiline }, before) => {
      const isTyped = term !== before.term || replaceTerm !== before.replaceTerm;
      if (isTyped && !useMultiline && (term + replaceTerm).includes('\n'))
        bar.setState({ useMultiline: true });
      this.followBar();
    });
    const stopFollowingLinks = onLinkedSourceRead(() => {
      const { query, current } = this.found;
      // The matches of a preview above the one that the user has stepped to move its number.
      if (query) setFind(editor.view, query, this.hasMovedCursor && current >= 0 ? undefined : 0);
    });
    window.addEventListener('keydown', this.pressKey);
    this.followBar();
    return () => {
      cancelAnimationFrame(this.frame);
      window.removeEventListener('keydown', this.pressKey);
      release();
      stopFollowingLinks();
      editor.off('transaction', tellStatus);
      if (bar.getState().callbacks === this) bar.getState().unregisterSearchCallbacks();
      if (!editor.isDestroyed && this.found.query) setFind(editor.view, null, -1);
    };
  }
}

/** While it is mounted, the find bar and its keys work on this editor. It draws nothing. */
export function DocumentFind({ editor }: { editor: Editor }): null {
  useEffect(() => new FindSession(editor).connect(), [editor]);
  return null;
}
