import { EditorView as CodeView } from '@codemirror/view';
import type { AnyExtension, Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { NodeSelection, Selection } from '@tiptap/pm/state';
import { cacheKeys } from '../../../cache/cacheKeys';
import { getQueryClient } from '../../../cache/queryClient';
import { refresh } from '../../../cache/refresh';
import {
  beginText,
  keepText,
  loadedText,
  registerTextEditor,
  restoredCursors,
  type ShownText,
} from '../../../drafts/openTexts';
import { useEditorStore } from '../../../drafts/useEditorStore';
import { onceTypingPauses } from '../../../focus/rememberPlace';
import { TAKE_FOCUS } from '../../../focus/useTabFocusStore';
import { ensureCodeEditor } from '../code/codeEditors';
import { createEditor, loadDocument } from '../createEditor';
import { dropBrokenExtensions } from '../dropBrokenExtensions';
import { tabExtensions } from '../extensions';
import { proseClasses } from '../proseClasses';
import { buildDocument } from '../schema/buildDocument';
import { withoutUnusedPlaces } from '../schema/placeToType';
import { idsOf } from '../schema/uniqueId';
import { usePelmorEditorStore } from '../usePelmorEditorStore';
import { scrollerOf } from '../views/scrollerOf';
import { getCursorPosition, restoreSelection, saveCursorPosition } from './cursorPositions';
import { DocumentText } from './DocumentText';
import { listenForJumps } from './goTo';
import { parseForEditor } from './parseForEditor';
import { changeBelowReader, readScrollPlace, scrollToCursor, scrollToPlace } from './scrollPlace';
import { showFileDocument } from './showFileDocument';

/** Writing a long document at every key would hold up typing. */
const DRAFT_DELAY_MS = 300;
/**
 * Whoever types without a pause must have a draft too, should the machine go down. It is written between the keys, and
 * takes a twentieth of the time.
 */
const LONGEST_DRAFT_DELAY_MS = 5000;
const SHORTEST_TURN_MS = 6;
const CURSOR_DELAY_MS = 400;

export interface TabEditorOptions {
  tabId: string;
  panelId: string;
  source: string | null;
  /** What the file holds. A draft of the tab wins over it. */
  file: ShownText;
  extensions: AnyExtension[];
  /** The file holds another text now, or has been saved. */
  onFileText(file: ShownText): void;
  /** Takes a document whose blocks freeze the window for long. */
  allowsLong: boolean;
  /** The tab's text is a `LongDocument`, or the schema has no room for it. Nothing more is done with it here. */
  onRejected(reason: Error): void;
}

/** The block editor of one tab: its document, its draft, and where cursor and scroller stand. */
export class TabEditor {
  readonly editor: Editor;
  private readonly text: DocumentText;
  private release: (() => void) | undefined;
  private active: AbortController | undefined;
  /** What the draft was last made from. */
  private kept: { doc: Node; savedText: string | undefined } | undefined;
  private changedAt: number | undefined;
  private draftTimer: ReturnType<typeof setTimeout> | undefined;
  /** How long the last draft held up the keys. */
  private writingMs = 0;
  private cursorTimer: ReturnType<typeof setTimeout> | undefined;
  /** The cursor as it was last stored. */
  private cursorAt: Selection | undefined;
  /** The code editor that was typed into last, unless the document itself was. */
  private code: CodeView | null = null;

  constructor(private readonly options: TabEditorOptions) {
    const { tabId, panelId, source, file, extensions } = options;
    this.editor = createEditor({
      extensions: [...extensions, ...tabExtensions],
      editable: file.isUtf8,
      attributes: {
        class: proseClasses,
        'aria-label': 'Document',
        'aria-multiline': 'true',
        spellcheck: 'false',
      },
      storage: { tabId, panelId, source, saveIds: () => this.saveIds() },
      dropBroken: dropBrokenExtensions,
    });
    this.text = new DocumentText(this.editor.schema, getQueryClient().getQueryData(cacheKeys.version()));
    const { setEditorFocused, setEditorBlurred } = useEditorStore.getState();
    this.editor.on('focus', ({ editor }) => {
      setEditorFocused(tabId);
      // Whoever focuses the element, and not the editor, has the browser put the cursor at the start.
      if (getSelection()?.isCollapsed) editor.view.focus();
    });
    this.editor.on('blur', () => setEditorBlurred(tabId));
    const { dom } = this.editor.view;
    dom.addEventListener('focusin', ({ target }) => {
      this.code = target === dom ? null : CodeView.findFromDOM(target as HTMLElement);
    });
    dom.addEventListener('mousedown', (event) => event.button !== 0 && this.takeCursor(event));
    dom.addEventListener(TAKE_FOCUS, (event) => {
      event.preventDefault();
      this.takeFocus();
    });
  }

  /** The browser would leave the cursor in a block's code. For the left button, the framework moves it. */
  private takeCursor({ target, clientX, clientY }: MouseEvent): void {
    const { view } = this.editor;
    const { doc, selection, tr } = view.state;
    const isProse =
      target instanceof HTMLElement && target.isContentEditable && !CodeView.findFromDOM(target);
    const place = isProse && !view.hasFocus() && view.posAtCoords({ left: clientX, top: clientY });
    if (!place) return;
    const isSelected = place.pos >= selection.from && place.pos <= selection.to;
    if (!isSelected) view.dispatch(tr.setSelection(Selection.near(doc.resolve(place.pos))));
    view.focus();
  }

  /** Typing goes on where it stopped, in the code of a block too. */
  private takeFocus(): void {
    const { editor, code } = this;
    const { selection } = editor.state;
    const block = selection instanceof NodeSelection ? editor.view.nodeDOM(selection.from) : null;
    if (code && block?.contains(code.dom)) code.focus();
    else editor.view.focus();
  }

  /** Once the editor is on the page. */
  load(): void {
    const { editor } = this;
    const { tabId, source, file, allowsLong, onRejected } = this.options;
    const text = beginText(tabId, source, file.text);
    let doc: Node;
    try {
      doc = buildDocument(parseForEditor(text, editor.schema, allowsLong), editor.schema, text);
    } catch (failure) {
      onRejected(failure as Error);
      return;
    }
    const restored = restoredCursors.get(tabId);
    restoredCursors.delete(tabId);
    const cursor =
      restored === undefined ? getCursorPosition(this.cursorKey) : { from: restored, to: restored };
    try {
      loadDocument(editor, doc, restoreSelection(doc, cursor));
    } catch (failure) {
      // Without the plugins that failed, another editor follows.
      if (dropBrokenExtensions(failure, doc)) return;
      throw failure;
    }
    this.cursorAt = editor.state.selection;
    this.settle(text);
    this.release = registerTextEditor(tabId, {
      keepDraft: () => this.keepDraft(),
      show: (shown) => this.show(shown),
      cursor: () => withoutUnusedPlaces(editor.state.doc).map(editor.state.selection.head),
    });
    // Not `update`, which a plugin's transaction can suppress.
    editor.on('transaction', () => this.keepDraftSoon());
    editor.on('selectionUpdate', () => {
      clearTimeout(this.cursorTimer);
      this.cursorTimer = setTimeout(() => this.keepCursor(), CURSOR_DELAY_MS);
    });
    const scroller = scrollerOf(editor.view);
    scroller?.addEventListener('scrollend', () => this.keepScrollPlace());
    scroller?.addEventListener('mousedown', (event) => {
      // On the scrollbar, it would take the focus from what is typed into.
      if (event.target === scroller) event.preventDefault();
    });
  }

  /** The tab shows: requests, the outline, the find bar and plugins work on it. */
  activate(): void {
    const { editor } = this;
    if (!this.release || editor.isDestroyed) return;
    this.active = new AbortController();
    usePelmorEditorStore.setState({ editor, filePath: editor.storage.source ?? null });
    listenForJumps(editor.view, this.active.signal);
    const { signal } = this.active;
    // Whoever works with the keyboard elsewhere keeps it, or still types into the text that showed here before.
    onceTypingPauses(() => {
      if (!signal.aborted && document.activeElement?.contains(editor.view.dom)) this.takeFocus();
    }, this.options.tabId);
    const place = useEditorStore.getState().scrollPositions[this.options.tabId];
    if (place === undefined) scrollToCursor(editor.view);
    else scrollToPlace(editor.view, place);
    void refresh(
      cacheKeys.environmentKeys(),
      cacheKeys.fileEnvironment(),
      cacheKeys.fileExists(),
      cacheKeys.linkedBlock(),
    );
  }

  deactivate(): void {
    this.active?.abort();
    this.keepDraft();
  }

  setSource(source: string | null): void {
    if (this.editor.isDestroyed) return;
    this.editor.storage.source = source;
    const { editor, setFilePath } = usePelmorEditorStore.getState();
    if (editor === this.editor) setFilePath(source);
  }

  close(): void {
    const { tabId, onFileText } = this.options;
    this.deactivate();
    if (this.cursorAt && !this.editor.state.selection.eq(this.cursorAt)) this.keepCursor();
    const text = loadedText(tabId);
    if (text !== undefined && this.release) onFileText({ text, isUtf8: this.editor.isEditable });
    this.release?.();
    useEditorStore.getState().setEditorBlurred(tabId);
    if (usePelmorEditorStore.getState().editor === this.editor) {
      usePelmorEditorStore.setState({ editor: null, filePath: null });
    }
    this.editor.destroy();
  }

  private get cursorKey(): string {
    return this.editor.storage.source ?? this.options.tabId;
  }

  private keepCursor(): void {
    clearTimeout(this.cursorTimer);
    this.cursorAt = this.editor.state.selection;
    const { from, to } = this.cursorAt;
    const saved = withoutUnusedPlaces(this.editor.state.doc);
    saveCursorPosition(this.cursorKey, { from: saved.map(from), to: saved.map(to) });
  }

  private keepScrollPlace(): void {
    const place = this.editor.isDestroyed ? undefined : readScrollPlace(this.editor.view);
    if (place !== undefined) useEditorStore.getState().setScrollPosition(this.options.tabId, place);
  }

  /** The editor's document, with its new ids and colours, stands for this text. */
  private settle(text: string): void {
    const { doc } = this.editor.state;
    this.text.loaded(text, doc);
    this.kept = { doc, savedText: loadedText(this.options.tabId) };
  }

  private show(shown: ShownText): void {
    const { editor } = this;
    const { tabId, allowsLong, onFileText, onRejected } = this.options;
    onFileText(shown);
    this.kept = undefined;
    const { view } = editor;
    const hadFocus = view.dom.contains(document.activeElement);
    const anchor = this.code?.hasFocus ? this.code.state.selection.main.head : undefined;
    try {
      const json = parseForEditor(shown.text, editor.schema, allowsLong);
      const read = buildDocument(json, editor.schema, shown.text);
      const isLeft = changeBelowReader(view, () => showFileDocument(view, read, idsOf(json)));
      this.keepScrollPlace();
      if (hadFocus && !view.dom.contains(document.activeElement)) {
        // With an id from the file, the code that had the focus has a new view. What is typed next belongs there.
        const isCode = isLeft && anchor !== undefined;
        const code = isCode ? ensureCodeEditor(view, view.state.selection.from) : null;
        (code ?? view).focus();
        code?.dispatch({ selection: { anchor: Math.min(anchor ?? 0, code.state.doc.length) } });
      }
      this.settle(shown.text);
    } catch (failure) {
      onRejected(failure as Error);
    }
    editor.setEditable(shown.isUtf8, false);
    keepText(tabId, shown.text);
  }

  private keepDraftSoon(): void {
    if (this.editor.state.doc === this.kept?.doc) return;
    this.changedAt ??= Date.now();
    const longest = Math.min(Math.max(DRAFT_DELAY_MS, 20 * this.writingMs), LONGEST_DRAFT_DELAY_MS);
    const left = this.changedAt + longest - Date.now();
    clearTimeout(this.draftTimer);
    this.draftTimer = setTimeout(() => this.keepDraftInTurns(), Math.min(DRAFT_DELAY_MS, left));
  }

  private keepDraftInTurns(): void {
    const start = performance.now();
    const waited = Date.now() - (this.changedAt ?? Date.now());
    // Turns that grow come to an end on any machine, however much is typed between them.
    const turn = Math.max(SHORTEST_TURN_MS, waited / 400);
    const savedText = loadedText(this.options.tabId);
    if (this.text.prepare(this.editor.state.doc, savedText, turn)) {
      this.keepDraft();
      this.writingMs = performance.now() - start;
    } else this.draftTimer = setTimeout(() => this.keepDraftInTurns());
  }

  private keepDraft(): void {
    clearTimeout(this.draftTimer);
    this.changedAt = undefined;
    if (!this.kept || this.editor.isDestroyed) return;
    const { tabId } = this.options;
    const { doc } = this.editor.state;
    const savedText = loadedText(tabId);
    // What was undone while a save was under way differs from the file afterwards.
    if (doc === this.kept.doc && savedText === this.kept.savedText) return;
    this.kept = { doc, savedText };
    keepText(tabId, this.text.of(doc, savedText));
  }

  private saveIds(): void {
    const { tabId } = this.options;
    if (!this.editor.isEditable) return;
    this.keepDraft();
    keepText(tabId, this.text.requireIds(this.editor.state.doc, loadedText(tabId) ?? ''));
  }
}
