import { EditorState, type Extension, Prec } from '@codemirror/state';
import { type EditorView as CodeView, EditorView, keymap } from '@codemirror/view';
import type { CodeEditorProps } from '@pelmor/sdk/ui';
import { closeHistory } from '@tiptap/pm/history';
import { NodeSelection } from '@tiptap/pm/state';
import { useFindReplaceStore } from '../../../find-bar/useFindReplaceStore';
import { renameSection } from '../sections/SectionTitle';
import { BlockGap } from '../selection/BlockGap';
import { moveToNextStop } from '../selection/moveToNextStop';

export type Block = NonNullable<CodeEditorProps['tiptapProps']>;

/** On transactions that a code editor sends for its own block: nobody needs to move the focus for them. */
export const FROM_CODE_EDITOR = 'fromCodeEditor';

/** The block as the document has it now; the properties that React hands down may be an edit behind. */
export function locate({ editor, getPos }: Block) {
  const pos = editor.isDestroyed ? undefined : getPos();
  const node = pos === undefined ? null : editor.state.doc.nodeAt(pos);
  return pos === undefined || !node ? null : { pos, node, view: editor.view };
}

/** What is typed in quick succession is one step to undo, unless `isNewStep`. */
export function writeBody(block: Block, body: string, isNewStep: boolean): void {
  const place = locate(block);
  if (!place || !block.editor.isEditable || place.node.attrs.body === body) return;
  const { pos, node, view } = place;
  const { tr, selection } = view.state;
  // Unlike a step that sets one attribute, this one joins the keys of a word into one undo step.
  tr.setNodeMarkup(pos, null, { ...node.attrs, body });
  if (selection instanceof NodeSelection && selection.from === pos)
    tr.setSelection(NodeSelection.create(tr.doc, pos));
  view.dispatch((isNewStep ? closeHistory(tr) : tr).setMeta(FROM_CODE_EDITOR, true));
}

/** The document's cursor tells which section is sent, and where a new block goes. */
function selectBlock(block: Block): void {
  const place = locate(block);
  if (!place || !block.editor.isEditable) return;
  const { state, dispatch } = place.view;
  const selection = NodeSelection.create(state.doc, place.pos);
  if (!selection.eq(state.selection))
    dispatch(state.tr.setSelection(selection).setMeta(FROM_CODE_EDITOR, true));
}

export function isCursorAt(block: Block): boolean {
  const place = locate(block);
  if (!place?.view.hasFocus()) return false;
  const { selection } = place.view.state;
  const { from, to } = selection;
  if (selection instanceof BlockGap) return false;
  return from >= place.pos - 1 && to <= place.pos + place.node.nodeSize + 1;
}

function leave(block: Block, direction: -1 | 1): boolean {
  const place = locate(block);
  if (!place || !block.editor.isEditable) return false;
  const { pos, node, view } = place;
  return moveToNextStop(view, direction < 0 ? pos : pos + node.nodeSize, direction);
}

function isAtEdge(code: CodeView, unit: 'line' | 'character', direction: -1 | 1): boolean {
  const { doc, selection } = code.state;
  if (!selection.main.empty || selection.ranges.length > 1) return false;
  const edge = direction < 0 ? 0 : doc.length;
  if (selection.main.head === edge) return true;
  if (unit === 'character' || doc.lineAt(edge).number !== doc.lineAt(selection.main.head).number)
    return false;
  // A wrapped line has several rows.
  return code.moveToLineBoundary(selection.main, direction > 0).head === edge;
}

/** Escape closes the find bar, or hands the keys to the document, which can then copy or delete the whole block. */
function pressEscape(block: Block): boolean {
  const { isOpen, callbacks } = useFindReplaceStore.getState();
  if (isOpen && callbacks) callbacks.onClose();
  else if (block.editor.isEditable) block.editor.view.focus();
  else return false;
  return true;
}

/** What the block menu copies goes into the document: as text, it would be sent with the body. */
function pasteIntoDocument(block: Block, event: ClipboardEvent): boolean {
  const text = event.clipboardData?.getData('text/plain') ?? '';
  if (!block.editor.isEditable || !/^(?:link|section)?block:\/\/[[{]/.test(text)) return false;
  const { view } = block.editor;
  view.focus();
  view.pasteText(text, event);
  return true;
}

/** Makes a code editor a part of the document around it. */
export function boundToBlock(block: () => Block): Extension {
  const arrow = (key: string, unit: 'line' | 'character', direction: -1 | 1) => ({
    key,
    run: (code: CodeView) => isAtEdge(code, unit, direction) && leave(block(), direction),
  });
  const inDocument = (key: string, command: 'undo' | 'redo') => ({
    key,
    run: () => {
      const { editor } = block();
      if (editor.isEditable) editor.commands[command]();
      return editor.isEditable;
    },
  });
  return [
    // A carriage return in a body is sent, so it is a character here as well.
    EditorState.lineSeparator.of('\n'),
    EditorView.clipboardInputFilter.of((text) => text.replace(/\r\n?/g, '\n')),
    EditorView.domEventObservers({ focus: () => queueMicrotask(() => selectBlock(block())) }),
    EditorView.domEventHandlers({ paste: (event) => pasteIntoDocument(block(), event) }),
    Prec.high(
      keymap.of([
        arrow('ArrowUp', 'line', -1),
        arrow('ArrowDown', 'line', 1),
        arrow('ArrowLeft', 'character', -1),
        arrow('ArrowRight', 'character', 1),
        inDocument('Mod-z', 'undo'),
        inDocument('Mod-y', 'redo'),
        inDocument('Mod-Shift-z', 'redo'),
        { key: 'F2', run: () => renameSection(block().editor.view) },
      ]),
    ),
    Prec.low(keymap.of([{ key: 'Escape', run: () => pressEscape(block()) }])),
  ];
}
