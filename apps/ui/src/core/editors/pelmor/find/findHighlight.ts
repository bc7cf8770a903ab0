import type { EditorView as CodeView } from '@codemirror/view';
import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';
import { codeEditorViewAt } from '../code/codeEditors';
import { setCodeFindHighlights } from '../code/codeFindHighlights';
import { askForFindMarks, FIND_MARKS_WANTED } from './askForFindMarks';
import type { FindQuery, TextRange } from './findInText';
import { type FindMatch, findMatchesInDocument, positionOf } from './findMatchesInDocument';
import { linkedContent } from './linkedContent';
import { groupByNode } from './replaceMatches';
import './find.css';

export interface FindState {
  query: FindQuery | null;
  /** Always those of the document as it is now. */
  matches: FindMatch[];
  /** -1 for none. */
  current: number;
  /** Only this part is marked: thousands of marks would cost more than the search. */
  near: TextRange;
}

const key = new PluginKey<FindState>('findHighlight');
const idle: FindState = { query: null, matches: [], current: -1, near: { from: 0, to: 0 } };
const NEAR_PIXELS = 600;

export const findStateOf = (state: EditorState): FindState => key.getState(state) ?? idle;

/** The top-level blocks in and around the window, found by halving: measuring each would lay out all of them. */
function nearRange(view: EditorView): TextRange {
  const { doc } = view.state;
  const starts: number[] = [];
  doc.forEach((_, pos) => void starts.push(pos));
  const firstBelow = (y: number) => {
    let [low, high] = [0, starts.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      const dom = view.nodeDOM(starts[middle] ?? 0);
      if (dom instanceof Element && dom.getBoundingClientRect().top > y) high = middle;
      else low = middle + 1;
    }
    return low;
  };
  return {
    from: starts[firstBelow(-NEAR_PIXELS) - 1] ?? 0,
    to: starts[firstBelow(window.innerHeight + NEAR_PIXELS)] ?? doc.content.size,
  };
}

/** Has an editor look for a query, or for nothing, and mark one match as the current one; without `current`, the same as before. */
export function setFind(
  view: EditorView,
  query: FindQuery | null,
  current?: number,
  tr = view.state.tr,
): void {
  const chosen = current === undefined ? {} : { current };
  view.dispatch(tr.setMeta(key, query ? { query, ...chosen, near: nearRange(view) } : idle));
}

function apply(tr: Transaction, before: FindState): FindState {
  const asked: Partial<FindState> | undefined = tr.getMeta(key);
  if (!asked && !(before.query && tr.docChanged)) return before;
  const near = { from: tr.mapping.map(before.near.from, -1), to: tr.mapping.map(before.near.to) };
  const state = { ...before, near, ...asked };
  if (!state.query) return idle;
  const matches = findMatchesInDocument(tr.doc, state.query, linkedContent);
  const was = asked?.current === undefined ? before.matches[before.current] : undefined;
  let { current } = state;
  if (was) {
    // The current match stays the same one, or becomes the next when the edit took it away.
    const at = tr.mapping.map(positionOf(was), was.kind === 'text' ? 1 : -1);
    const earlierInBlock =
      before.current - before.matches.findIndex((one) => positionOf(one) === positionOf(was));
    current =
      Math.max(
        0,
        matches.findIndex((match) => positionOf(match) >= at),
      ) + earlierInBlock;
  }
  return { ...state, matches, current: Math.min(Math.max(current, was ? 0 : -1), matches.length - 1) };
}

function shownMatches({ matches, current, near }: FindState): FindMatch[] {
  const currentPos = matches[current]?.pos;
  return matches.filter(({ pos }) => (pos >= near.from && pos < near.to) || pos === currentPos);
}

const decorations = new WeakMap<FindState, DecorationSet>();

function decorate(doc: Node, state: FindState): DecorationSet {
  const marks = shownMatches(state).flatMap((match) => {
    if (match.kind !== 'text') return [];
    const names = match === state.matches[state.current] ? 'find-match find-current-match' : 'find-match';
    return Decoration.inline(match.pos + match.from, match.pos + match.to, { class: names });
  });
  const set = DecorationSet.create(doc, marks);
  decorations.set(state, set);
  return set;
}

const viewsByElement = new WeakMap<Element, EditorView>();

function previewAt(view: EditorView, pos: number): EditorView | undefined {
  const dom = view.nodeDOM(pos);
  const element = dom instanceof Element && dom.querySelector('.ProseMirror');
  return element ? viewsByElement.get(element) : undefined;
}

/** Hands the matches in code and in previews to the editors that show them, and follows the scroll place. */
class InnerEditors {
  private marked = new Map<CodeView | EditorView, string>();
  private frame = 0;

  constructor(private readonly view: EditorView) {
    viewsByElement.set(view.dom, view);
    view.dom.addEventListener(FIND_MARKS_WANTED, this.refresh);
    window.addEventListener('scroll', this.followScroll, true);
    window.addEventListener('resize', this.followScroll);
    askForFindMarks(view.dom);
  }

  private readonly refresh = () => {
    const { query } = findStateOf(this.view.state);
    if (!query) return;
    for (const inner of this.marked.keys()) this.marked.set(inner, '');
    setFind(this.view, query);
  };

  private readonly followScroll = () => {
    if (this.frame || !findStateOf(this.view.state).query) return;
    this.frame = requestAnimationFrame(() => {
      this.frame = 0;
      const { query, near } = findStateOf(this.view.state);
      const now = nearRange(this.view);
      if (now.from < near.from || now.to > near.to) setFind(this.view, query);
    });
  };

  update({ state }: EditorView, before: EditorState): void {
    const found = findStateOf(state);
    if (found === findStateOf(before)) return;
    const { query, matches, current } = found;
    const stale = this.marked;
    this.marked = new Map();
    for (const [pos, group] of groupByNode(shownMatches(found).filter(({ kind }) => kind !== 'text'))) {
      const inner = group[0]?.kind === 'code' ? codeEditorViewAt(this.view, pos) : previewAt(this.view, pos);
      if (!inner) continue;
      const index = group.indexOf(matches[current] as FindMatch);
      const shown = JSON.stringify([query, index, group.map(({ from }) => from)]);
      if (stale.get(inner) !== shown) this.mark(inner, query, group, index);
      stale.delete(inner);
      this.marked.set(inner, shown);
    }
    for (const inner of stale.keys()) this.mark(inner, null, [], -1);
  }

  private mark(
    inner: CodeView | EditorView,
    query: FindQuery | null,
    ranges: FindMatch[],
    currentIndex: number,
  ) {
    if (!('nodeDOM' in inner))
      inner.dispatch({ effects: setCodeFindHighlights.of({ ranges, currentIndex }) });
    else if (!inner.isDestroyed) setFind(inner, query, currentIndex);
  }

  destroy(): void {
    cancelAnimationFrame(this.frame);
    this.view.dom.removeEventListener(FIND_MARKS_WANTED, this.refresh);
    window.removeEventListener('scroll', this.followScroll, true);
    window.removeEventListener('resize', this.followScroll);
  }
}

/** Keeps the matches of a search and marks them. A preview gets its search from the editor around it. */
export const findHighlight = Extension.create({
  name: 'findHighlight',
  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: { init: () => idle, apply },
      view: (view) => new InnerEditors(view),
      props: {
        decorations(state) {
          const found = findStateOf(state);
          return found.query && (decorations.get(found) ?? decorate(state.doc, found));
        },
      },
    }),
  ],
});
