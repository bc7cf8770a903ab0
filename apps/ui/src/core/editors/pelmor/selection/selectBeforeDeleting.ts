import { type Editor, Extension } from '@tiptap/core';
import { type EditorState, NodeSelection, Plugin, type Selection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { keepsPlaceOfDeleted } from './keepsPlaceOfDeleted';
import { keepsSelectedBlock } from './keepsSelectedBlock';
import type { Direction } from './moveToNextStop';
import { placesOfDeleted, selectPlaceOfDeleted } from './placeOfDeleted';

/** Those of a block that was selected from the text beside it, where the cursor returns. */
const madeFromText = new WeakSet<Selection>();

/** The framework would delete the code, the link or the separator beside a text at once. */
const selectNeighbour =
  (direction: Direction) =>
  ({ editor: { state, view } }: { editor: Editor }): boolean => {
    const { doc, tr, selection } = state;
    const { $from, empty } = selection;
    const { parent, parentOffset } = $from;
    if (selection instanceof NodeSelection && $from.depth === 0) {
      const isLeft = selectPlaceOfDeleted(tr.deleteSelection(), selection.from, !madeFromText.has(selection));
      view.dispatch(isLeft.scrollIntoView());
      return true;
    }
    const edge = direction < 0 ? 0 : parent.content.size;
    if (!empty || !parent.isTextblock || parent.childCount === 0 || parentOffset !== edge) return false;
    const pos = direction < 0 ? $from.before() : $from.after();
    const { nodeBefore, nodeAfter } = doc.resolve(pos);
    const node = direction < 0 ? nodeBefore : nodeAfter;
    if (!node?.isAtom) return false;
    const start = direction < 0 ? pos - node.nodeSize : pos;
    view.dispatch(tr.setSelection(NodeSelection.create(doc, start)).scrollIntoView());
    return true;
  };

/** The framework selects a table beside the text by itself. */
function noteSelectedFromText(
  _changes: unknown,
  { selection: before }: EditorState,
  { selection }: EditorState,
) {
  const { $from, empty } = before;
  if (!empty || $from.depth !== 1 || !(selection instanceof NodeSelection)) return null;
  if ($from.after() === selection.from || $from.before() === selection.to) madeFromText.add(selection);
  return null;
}

const PAUSE_MS = 500;

/** A key that is held down, or pressed in quick succession, deletes one block: nobody has seen yet which one is selected now. */
function deleteOneBlock(view: EditorView) {
  const listening = new AbortController();
  let last: KeyboardEvent | undefined;
  const press = (event: KeyboardEvent) => {
    const { key, repeat, timeStamp, target } = event;
    if (key === 'Control' || key === 'Meta') return;
    const isQuick = repeat || (key === last?.key && timeStamp - last.timeStamp < PAUSE_MS);
    if (!isQuick) last = event;
    const { selection } = view.state;
    const isLeft = selection instanceof NodeSelection && placesOfDeleted.has(selection);
    const deletes = /^(Backspace|Delete)$/.test(key) || (key === 'x' && (event.ctrlKey || event.metaKey));
    if (isQuick && isLeft && target === view.dom && deletes) event.preventDefault();
  };
  // The key may have been pressed first in the block's menu.
  window.addEventListener('keydown', press, { capture: true, signal: listening.signal });
  return { destroy: () => listening.abort() };
}

/** From a text, Backspace and Delete only select the block beside it. Pressed again, they delete it. */
export const selectBeforeDeleting = Extension.create({
  name: 'selectBeforeDeleting',
  addProseMirrorPlugins: () => [
    keepsSelectedBlock(),
    keepsPlaceOfDeleted(),
    new Plugin({ view: deleteOneBlock, appendTransaction: noteSelectedFromText }),
  ],
  addKeyboardShortcuts: () => ({
    Backspace: selectNeighbour(-1),
    'Mod-Backspace': selectNeighbour(-1),
    Delete: selectNeighbour(1),
    'Mod-Delete': selectNeighbour(1),
  }),
});
