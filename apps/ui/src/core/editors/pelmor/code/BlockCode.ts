import { isolateHistory } from '@codemirror/commands';
import {
  Annotation,
  Compartment,
  type EditorSelection,
  EditorState,
  type EditorStateConfig,
  type Extension,
  Transaction,
} from '@codemirror/state';
import { EditorView, type ViewUpdate } from '@codemirror/view';
import { isSlowToDraw, LONGEST_LINE, valueToText } from '@pelmor/engine';
import type { CodeEditorProps } from '@pelmor/sdk/ui';
import { getNodeDisplayName } from '../../../../plugins/blockRegistries';
import { useEditorEnhancementStore } from '../../../../plugins/useEditorEnhancementStore';
import { changesBetween, replaceMiddle } from '../../code/changesBetween';
import { ignoreDroppedFiles } from '../../code/ignoreDroppedFiles';
import { languageByName } from '../../code/languages';
import { askForFindMarks } from '../find/askForFindMarks';
import {
  BLOCK_EDITOR_NO_HIGHLIGHT_SIZE,
  BLOCK_EDITOR_NO_LINT_SIZE,
  blockCodeBasics,
  blockCodeFeatures,
} from './blockCodeSetup';
import { type Block, boundToBlock, isCursorAt, locate, writeBody } from './boundToBlock';
import { codeEditorMakers, previewCodeExtensions } from './codeEditors';
import { cursorAfterUndo } from './cursorAfterUndo';
import { dropBrokenCodeExtensions } from './dropBrokenCodeExtensions';
import { followFindBar } from './followFindBar';
import { isJson, JSON_HINT } from './jsonHint';
import { jsonWithTemplates } from './jsonWithTemplates';
import { isUndone } from './undoInCode';
import './blockCode.css';

/** How many edits a `value` may lag behind. */
const MOST_UNANSWERED = 20;
const fromOutside = Annotation.define<true>();

/**
 * The code editor of a block, or of a plugin's view. It is only a `<pre>` of the same size until `ensure` is called:
 * making an editor for each block of a long document would take most of the time for opening it.
 */
export class BlockCode {
  readonly dom = document.createElement('div');
  private view: EditorView | null = null;
  private readonly features = new Compartment();
  /** What `features` were last made from. */
  private madeFrom: unknown[] = [];
  /** The text that the owner has, as far as known here. */
  private given: string;
  /** What `onChange` was told and `value` hasn't yet brought back. */
  private unanswered: string[] = [];
  private hasOwnHistory = false;
  private typedUpTo: EditorSelection | undefined;
  private stopFollowingPlugins: (() => void) | undefined;

  constructor(
    private properties: CodeEditorProps,
    private readonly isInResponsePanel = false,
  ) {
    const { tiptapProps, value, autofocus } = properties;
    this.given = valueToText((tiptapProps ? tiptapProps.node.attrs.body : value) ?? '');
    this.dom.className = 'block-code';
    this.dom.addEventListener('click', ({ target }) => {
      if (target instanceof Element && !target.closest('.cm-content')) this.ensure().focus();
    });
    // Beside the text, a press begins the selection at its line.
    this.dom.addEventListener('mousedown', (event) => {
      if (event.button !== 0 || !(event.target as Element).closest('.cm-gutters')) return;
      event.preventDefault();
      this.ensure().contentDOM.dispatchEvent(new MouseEvent('mousedown', event));
    });
    codeEditorMakers.set(this.dom, () => this.ensure());
    this.showStandIn();
    // The transaction that makes a block is still under way.
    if (autofocus) queueMicrotask(() => this.autofocus());
  }

  private get lang(): string {
    return this.properties.lang ?? 'json';
  }

  private get isReadOnly(): boolean {
    const { readOnly = false, tiptapProps } = this.properties;
    return readOnly || tiptapProps?.editor.options.editable === false;
  }

  private showStandIn(): void {
    // An editor draws only the lines that show, so for a long text it is the cheaper one.
    if (this.given.length > LONGEST_LINE || isSlowToDraw(this.given)) {
      this.ensure();
      return;
    }
    const standIn = document.createElement('pre');
    // Without it, an empty last line would have no height.
    standIn.textContent = `${this.given}\n`;
    standIn.classList.toggle(JSON_HINT, this.given === '' && isJson(this.lang) && !this.isReadOnly);
    this.dom.replaceChildren(standIn);
  }

  private autofocus(): void {
    const { tiptapProps } = this.properties;
    if (!this.dom.isConnected || this.isReadOnly || (tiptapProps && !isCursorAt(tiptapProps))) return;
    const view = this.ensure();
    view.focus();
    view.dispatch({ selection: { anchor: view.state.doc.length }, scrollIntoView: true });
  }

  ensure(): EditorView {
    if (this.view) return this.view;
    let view: EditorView;
    try {
      view = new EditorView({
        state: this.createState({ doc: this.given }),
        dispatchTransactions: (transactions, target) => this.apply(transactions, target),
      });
    } catch (failure) {
      if (dropBrokenCodeExtensions(failure)) return this.ensure();
      throw failure;
    }
    this.view = view;
    this.dom.replaceChildren(view.dom);
    this.stopFollowingPlugins = useEditorEnhancementStore.subscribe(() => this.reconfigure());
    askForFindMarks(this.dom);
    return view;
  }

  private createState(begin: EditorStateConfig): EditorState {
    const { tiptapProps, label } = this.properties;
    const name = label ?? (tiptapProps && getNodeDisplayName(tiptapProps.node.type.name)) ?? 'Code';
    const block = (): Block => this.properties.tiptapProps ?? (tiptapProps as Block);
    this.madeFrom = [];
    return EditorState.create({
      ...begin,
      extensions: [
        blockCodeBasics(!tiptapProps),
        EditorView.contentAttributes.of({ 'aria-label': name }),
        ignoreDroppedFiles,
        tiptapProps ? boundToBlock(block) : [],
        (tiptapProps && previewCodeExtensions.get(tiptapProps.editor)?.(block().node)) ?? [],
        tiptapProps || this.isInResponsePanel ? [] : followFindBar,
        this.features.of(this.changedFeatures(this.given.length) ?? []),
        EditorView.updateListener.of((update) => this.report(update)),
      ],
    });
  }

  /** What was typed stays when a plugin's extension fails over it. */
  private apply(transactions: readonly Transaction[], view: EditorView): void {
    const { doc, selection } = view.state;
    try {
      view.update(transactions);
    } catch (failure) {
      // It must not follow the plugins' list before it has been begun anew.
      this.view = null;
      const isMended = dropBrokenCodeExtensions(failure);
      this.view = view;
      if (!isMended) throw failure;
      view.setState(this.createState({ doc, selection }));
      for (const { changes, selection } of transactions) view.dispatch({ changes, selection });
    }
  }

  private language(): Extension | undefined {
    if (isJson(this.lang)) return jsonWithTemplates;
    const language = languageByName(this.lang);
    if (language && !language.support) void language.load().then(() => this.reconfigure());
    return language?.support;
  }

  /** Null when nothing that they depend on has changed. */
  private changedFeatures(length: number): Extension | null {
    const { lang, isReadOnly } = this;
    const { validateFn, forceHighlight, extensions } = this.properties;
    const isLarge = length > BLOCK_EDITOR_NO_LINT_SIZE;
    const language = length <= BLOCK_EDITOR_NO_HIGHLIGHT_SIZE || forceHighlight ? this.language() : undefined;
    const { codeEditorExtensions } = useEditorEnhancementStore.getState();
    const from = [lang, isReadOnly, isLarge, !validateFn, language, extensions, codeEditorExtensions];
    if (from.every((part, index) => part === this.madeFrom[index])) return null;
    this.madeFrom = from;
    const validate = validateFn ? (text: string) => this.properties.validateFn?.(text) ?? [] : null;
    return [
      extensions ?? [],
      language ?? [],
      blockCodeFeatures({ lang, isReadOnly, isLarge, validate }),
      codeEditorExtensions,
    ];
  }

  private reconfigure(): void {
    const features = this.view && this.changedFeatures(this.view.state.doc.length);
    if (features) this.view?.dispatch({ effects: this.features.reconfigure(features) });
  }

  private report({ docChanged, transactions, startState, state, view }: ViewUpdate): void {
    if (!docChanged || transactions.some((transaction) => transaction.annotation(fromOutside))) return;
    this.hasOwnHistory = true;
    const isTyped = transactions.every(
      (transaction) => transaction.isUserEvent('input.type') || transaction.isUserEvent('delete'),
    );
    // A paste, a new line and letters at another place are steps of their own to undo.
    const isNewStep = !isTyped || !this.typedUpTo?.eq(startState.selection);
    this.typedUpTo = state.selection;
    // The document would update this editor in the middle of its own update.
    queueMicrotask(() => {
      const { tiptapProps, onChange } = this.properties;
      const text = view.state.doc.toString();
      if (tiptapProps) {
        this.given = text;
        writeBody(tiptapProps, text, isNewStep);
      } else this.unanswered = [...this.unanswered.slice(-MOST_UNANSWERED), text];
      onChange?.(text);
      this.reconfigure();
    });
  }

  update(properties: CodeEditorProps): void {
    const hasNewLanguage = this.lang !== (properties.lang ?? 'json');
    this.properties = properties;
    const { tiptapProps, value } = properties;
    const node = tiptapProps && (locate(tiptapProps)?.node ?? tiptapProps.node);
    const text = valueToText((node ? node.attrs.body : value) ?? '');
    const answered = this.unanswered.indexOf(text);
    const isNew = text !== this.given;
    this.given = text;
    if (isNew) this.unanswered = answered < 0 ? [] : this.unanswered.slice(answered + 1);
    if ((isNew && answered < 0) || (hasNewLanguage && !this.view)) this.showGivenText();
    this.reconfigure();
  }

  /** After undo, Replace All or a reload; without this, the next key would write the old text back. */
  private showGivenText(): void {
    const { view, given } = this;
    if (!view) {
      this.showStandIn();
      return;
    }
    const { doc, selection } = view.state;
    const [before, after] = [doc.toString(), view.state.toText(given).toString()];
    const isLarge = Math.max(before.length, after.length) > BLOCK_EDITOR_NO_LINT_SIZE;
    const changes = view.state.changes((isLarge ? replaceMiddle : changesBetween)(before, after));
    const { tiptapProps } = this.properties;
    const anchor =
      tiptapProps && isUndone(tiptapProps.editor.state)
        ? cursorAfterUndo(changes, before, after, selection.main.head)
        : undefined;
    view.dispatch({
      changes,
      ...(anchor !== undefined && { selection: { anchor }, scrollIntoView: view.hasFocus }),
      annotations: [
        fromOutside.of(true),
        this.hasOwnHistory ? isolateHistory.of('full') : Transaction.addToHistory.of(false),
      ],
    });
    askForFindMarks(this.dom);
  }

  destroy(): void {
    this.stopFollowingPlugins?.();
    this.view?.destroy();
    this.view = null;
  }
}
