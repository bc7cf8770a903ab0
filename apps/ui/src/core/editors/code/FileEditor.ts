import { isolateHistory } from '@codemirror/commands';
import {
  Annotation,
  Compartment,
  EditorState,
  Text,
  Transaction,
  type TransactionSpec,
} from '@codemirror/state';
import { EditorView, type ViewUpdate } from '@codemirror/view';
import { createStore } from 'zustand';
import { bridge } from '../../bridge';
import { followFile } from '../../drafts/followFiles';
import {
  beginText,
  keepText,
  loadedText,
  NOT_UTF8,
  registerTextEditor,
  type ShownText,
  setLoadedText,
} from '../../drafts/openTexts';
import { useEditorStore } from '../../drafts/useEditorStore';
import { onceTypingPauses } from '../../focus/rememberPlace';
import { editorPlaces } from '../editorPlaces';
import { useActiveEditorStore } from '../useActiveEditorStore';
import { basicEditing } from './basicEditing';
import { changesBetween } from './changesBetween';
import { codeEditorTheme } from './codeEditorTheme';
import { FileHighlighting } from './FileHighlighting';
import { fileFormat, fileTextOf, readFormat, setFormat, shownText } from './fileFormat';
import { isHighlightedAtOnce, type SizeClass, sizeClassOf } from './fileSizes';
import { connectFindBar, findSupport, updateFindBar } from './find';
import { FileTooLargeError, readPieces } from './readPieces';

/** How long after the last key a text becomes a draft: copying a large one at every key would hold up typing. */
const DRAFT_DELAYS: Record<SizeClass, number> = { small: 0, medium: 150, large: 300 };
const SNAPSHOT_LENGTH = 512 * 1024;

/** Marks what came from the file, so that it isn't taken for something typed. */
const fromFile = Annotation.define<true>();

export interface FileEditorOptions {
  parent: HTMLElement;
  tabId: string;
  panelId: string;
  source: string | null;
  /** The file's text, or null for a file that comes in pieces. */
  content: string | null;
  /** Other bytes can't be written back, so their text can't be changed. */
  isUtf8: boolean;
}

interface FileEditorStatus {
  /** Percent, while a file comes in pieces. */
  progress: number | null;
  problem: string | null;
  /** Loading stopped before the end; `load` tries again. */
  isIncomplete: boolean;
}

/** The code editor of one tab: its text, its draft and its part of the find bar. */
export class FileEditor {
  readonly view: EditorView;
  readonly highlighting: FileHighlighting;
  readonly status = createStore<FileEditorStatus>()(() => ({
    progress: null,
    problem: null,
    isIncomplete: false,
  }));
  private readonly readOnly = new Compartment();
  private readonly release: () => void;
  private source: string | null;
  private sizeClass: SizeClass;
  private loading: AbortController | null = null;
  private draftTimer: ReturnType<typeof setTimeout> | undefined;
  private hasNewText = false;
  private leaveFindBar: (() => void) | null = null;

  constructor(private readonly options: FileEditorOptions) {
    const { parent, tabId, source, content, isUtf8 } = options;
    this.source = source;
    this.highlighting = new FileHighlighting(source);
    const text = beginText(tabId, source, content);
    this.sizeClass = text === null ? 'large' : sizeClassOf(text);
    const doc = Text.of(shownText(text ?? '').split('\n'));
    const place = editorPlaces.within(tabId, doc.length);
    this.view = new EditorView({
      parent,
      scrollTo: place?.scroll,
      state: EditorState.create({
        doc,
        selection: place?.selection,
        extensions: [
          this.readOnly.of(EditorState.readOnly.of(text === null || !isUtf8)),
          this.highlighting.extension,
          editorPlaces.history(tabId, doc),
          basicEditing({ isSmall: this.sizeClass === 'small' }),
          findSupport,
          codeEditorTheme,
          fileFormat(readFormat(text ?? '')),
          EditorView.contentAttributes.of({ 'aria-label': 'Text' }),
          EditorView.updateListener.of((update) => this.updated(update)),
        ],
      }),
    });
    if (place && !place.scroll) this.view.dispatch({ scrollIntoView: true });
    this.release = registerTextEditor(tabId, {
      keepDraft: () => this.keepDraft(),
      show: (shown) => this.show(shown),
      cursor: () => this.view.state.selection.main.head,
    });
    useActiveEditorStore.getState().registerEditorView(tabId, this.view);
    if (!isUtf8) this.status.setState({ problem: NOT_UTF8 });
    if (text === null) void this.load();
    else if (this.sizeClass === 'small') void this.highlighting.apply(this.view);
    else this.highlighting.offer();
  }

  /** The tab shows: the find bar, menus and plugins work on it. */
  activate(): void {
    const { tabId, panelId } = this.options;
    const { setActiveEditor, setEditor } = useActiveEditorStore.getState();
    const text = useEditorStore.getState().unsaved[tabId] ?? loadedText(tabId) ?? '';
    setActiveEditor(tabId, text, this.source, panelId);
    setEditor(this.view);
    this.leaveFindBar ??= this.joinFindBar();
    // Whoever works with the keyboard elsewhere keeps it, or still types into the text that showed here before.
    onceTypingPauses(() => {
      if (this.leaveFindBar && document.activeElement === document.body) this.view.focus();
    }, tabId);
  }

  private joinFindBar(): () => void {
    return connectFindBar(this.view, { source: () => this.source, isWhole: () => this.loading === null });
  }

  deactivate(): void {
    this.keepDraft();
    this.leaveFindBar?.();
    this.leaveFindBar = null;
  }

  close(): void {
    this.deactivate();
    if (loadedText(this.options.tabId) !== undefined) editorPlaces.keep(this.options.tabId, this.view);
    this.loading?.abort();
    this.release();
    const { activeEditor, setEditor, unregisterEditorView } = useActiveEditorStore.getState();
    unregisterEditorView(this.options.tabId);
    if (activeEditor.editor === this.view) setEditor(null);
    this.view.destroy();
  }

  setSource(source: string | null): void {
    if (source === this.source) return;
    this.source = source;
    void this.highlighting.follow(this.view, source);
  }

  /** Reads a file that comes in pieces. Until the last one is here, nothing can be typed. */
  async load(): Promise<void> {
    if (!this.source) return;
    const { signal } = this.startLoading();
    this.status.setState({ progress: 0, problem: null, isIncomplete: false });
    this.change({ changes: { from: 0, to: this.view.state.doc.length } });
    const pieces: string[] = [];
    let isUtf8 = true;
    const file = { id: this.options.tabId, source: this.source };
    const before = bridge.files.stat(file.source);
    try {
      for await (const { text, progress, notUtf8 } of readPieces(file.source)) {
        if (signal.aborted) return;
        this.append(this.view.state.toText(pieces.length === 0 ? shownText(text) : text));
        this.status.setState({ progress });
        pieces.push(text);
        if (notUtf8) isUtf8 = false;
        await new Promise((resolve) => setTimeout(resolve));
      }
    } catch (failure) {
      const { message } = failure as Error;
      const isTooLarge = failure instanceof FileTooLargeError;
      const problem = isTooLarge ? message : `The file could not be read to its end. ${message}`;
      if (!signal.aborted) this.status.setState({ progress: null, problem, isIncomplete: !isTooLarge });
      return;
    }
    if (signal.aborted) return;
    this.takeWhole(pieces.join(''), isUtf8);
    // When the file changed meanwhile, the pieces may be of two different texts.
    const [start, end] = await Promise.all([before, bridge.files.stat(file.source)]);
    if (start.mtime !== end.mtime || start.size !== end.size) void followFile(file);
  }

  private takeWhole(text: string, isUtf8: boolean): void {
    const { tabId } = this.options;
    setLoadedText(tabId, text);
    this.settle(text, isUtf8);
    // Now a match in a later piece can be shown.
    this.leaveFindBar?.();
    this.leaveFindBar &&= this.joinFindBar();
    // Unless somebody has begun to read.
    const place =
      this.view.scrollDOM.scrollTop === 0 && editorPlaces.within(tabId, this.view.state.doc.length);
    if (place) this.view.dispatch({ selection: place.selection, effects: place.scroll });
    const { activeEditor, updateContent, setStreamSnapshot } = useActiveEditorStore.getState();
    const snapshot = text.slice(0, SNAPSHOT_LENGTH);
    setStreamSnapshot(tabId, snapshot);
    if (activeEditor.tabId === tabId) updateContent(snapshot);
    if (isHighlightedAtOnce(text)) void this.highlighting.applyToLargeFile(this.view);
    else this.highlighting.offer();
  }

  /** Shows what the file holds now. Cursor and scroll place stay. */
  private show({ text, isUtf8 }: ShownText): void {
    const { state } = this.view;
    const changes = state.changes(changesBetween(state.doc.toString(), shownText(text)));
    const scroll = this.view.scrollSnapshot().map(changes);
    this.view.dispatch({
      changes,
      effects: scroll,
      annotations: [fromFile.of(true), isolateHistory.of('full')],
    });
    this.settle(text, isUtf8);
  }

  /** The whole text is here, as the file holds it. */
  private settle(text: string, isUtf8: boolean): void {
    this.loading?.abort();
    this.loading = null;
    clearTimeout(this.draftTimer);
    this.hasNewText = false;
    this.sizeClass = sizeClassOf(text);
    const readOnly = this.readOnly.reconfigure(EditorState.readOnly.of(!isUtf8));
    this.view.dispatch({ effects: [setFormat.of(readFormat(text)), readOnly] });
    this.status.setState({ progress: null, problem: isUtf8 ? null : NOT_UTF8, isIncomplete: false });
  }

  private startLoading(): AbortController {
    this.loading?.abort();
    this.loading = new AbortController();
    return this.loading;
  }

  /** Whoever has gone to the end stays there, and types there once the whole text is here. */
  private append(piece: Text): void {
    const { state, scrollDOM } = this.view;
    const { main } = state.selection;
    const end = state.doc.length;
    const follow = (pos: number) => (pos === end ? end + piece.length : pos);
    const isAtEnd = end > 0 && main.to === end;
    this.change({
      changes: { from: end, insert: piece },
      ...(isAtEnd && {
        selection: { anchor: follow(main.anchor), head: follow(main.head) },
        scrollIntoView: this.view.lineBlockAt(end).top < scrollDOM.scrollTop + scrollDOM.clientHeight,
      }),
    });
  }

  private change(spec: TransactionSpec): void {
    this.view.dispatch({ ...spec, annotations: [fromFile.of(true), Transaction.addToHistory.of(false)] });
  }

  private updated(update: ViewUpdate): void {
    const isTyped = update.transactions.some((made) => made.docChanged && !made.annotation(fromFile));
    if (isTyped) {
      this.hasNewText = true;
      clearTimeout(this.draftTimer);
      const delay = DRAFT_DELAYS[this.sizeClass];
      if (delay === 0) this.keepDraft();
      else this.draftTimer = setTimeout(() => this.keepDraft(), delay);
    }
    if (this.leaveFindBar) updateFindBar(update);
  }

  private keepDraft(): void {
    clearTimeout(this.draftTimer);
    if (!this.hasNewText) return;
    this.hasNewText = false;
    const { tabId } = this.options;
    const text = fileTextOf(this.view.state);
    keepText(tabId, text);
    const { activeEditor, updateContent } = useActiveEditorStore.getState();
    if (activeEditor.tabId === tabId) updateContent(text);
  }
}
