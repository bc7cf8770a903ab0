import { type Editor, Extension } from '@tiptap/core';
import { NodeSelection, Plugin } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import type { Direction } from './moveToNextStop';
import { placesOfDeleted, selectPlaceOfDeleted } from './placeOfDeleted';

/** The framework would delete the code, the link or the separator beside a text at once. */
const selectNeighbour =
  (direction: Direction) =>
  ({ editor: { state, view } }: { editor: Editor }): boolean => {
    const { doc, tr, selection } = state;
    const { $from, empty } = selection;
    const { parent, parentOffset } = $from;
    if (selection instanceof NodeSelection && $from.depth === 0) {
      // The user hasn't chosen a block that is selected only because the one beside it was deleted.
      if (!placesOfDeleted.has(selection))
        view.dispatch(selectPlaceOfDeleted(tr.deleteSelection(), selection.from).scrollIntoView());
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

/** Who clicks into a block, or goes into its code, has chosen it, though the selection stays the same. */
function forgetWhenChosen(view: EditorView) {
  const forget = ({ type, target }: Event) => {
    if (type === 'mousedown' || target !== view.dom) placesOfDeleted.delete(view.state.selection);
  };
  const events = ['mousedown', 'focusin'];
  for (const type of events) view.dom.addEventListener(type, forget, true);
  return {
    destroy() {
      for (const type of events) view.dom.removeEventListener(type, forget, true);
    },
  };
}

/** From a text, Backspace and Delete only select the block beside it. Pressed again, they delete it. */
export const selectBeforeDeleting = Extension.create({
  name: 'selectBeforeDeleting',
  addProseMirrorPlugins: () => [new Plugin({ view: forgetWhenChosen })],
  addKeyboardShortcuts: () => ({
    Backspace: selectNeighbour(-1),
    'Mod-Backspace': selectNeighbour(-1),
    Delete: selectNeighbour(1),
    'Mod-Delete': selectNeighbour(1),
  }),
});
