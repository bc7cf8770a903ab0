import { type Editor, Extension } from '@tiptap/core';
import { NodeSelection, Selection } from '@tiptap/pm/state';
import { selectPlaceOfDeleted } from './BlockGap';
import { cursorPlace } from './cursorPlace';
import { isInLiteralBlock } from './findAncestor';
import type { Direction } from './moveToNextStop';

/** The framework would delete the code beside a text at once, and go from an empty line into the request beside it. */
const selectNeighbour =
  (direction: Direction) =>
  ({ editor: { state, view } }: { editor: Editor }): boolean => {
    const { doc, tr, selection } = state;
    const { $from, empty } = selection;
    const { parent, parentOffset } = $from;
    if (selection instanceof NodeSelection && $from.depth === 0) {
      view.dispatch(selectPlaceOfDeleted(tr.deleteSelection(), selection.from).scrollIntoView());
      return true;
    }
    const edge = direction < 0 ? 0 : parent.content.size;
    if (!empty || !parent.isTextblock || parentOffset !== edge) return false;
    const pos = direction < 0 ? $from.before() : $from.after();
    const { nodeBefore, nodeAfter } = doc.resolve(pos);
    const node = direction < 0 ? nodeBefore : nodeAfter;
    if (!node || node.isTextblock) return false;
    const start = direction < 0 ? pos - node.nodeSize : pos;
    if (!node.isAtom && !isInLiteralBlock(Selection.near(doc.resolve(start + 1)).$from)) return false;
    tr.setSelection(NodeSelection.create(doc, start));
    if (parent.childCount === 0) tr.delete($from.before(), $from.after());
    view.dispatch(tr.scrollIntoView());
    return true;
  };

/** From a text or a gap, Backspace and Delete only select the block beside it. Pressed again, they delete it. */
export const selectBeforeDeleting = Extension.create({
  name: 'selectBeforeDeleting',
  addProseMirrorPlugins: () => [cursorPlace()],
  addKeyboardShortcuts: () => ({
    Backspace: selectNeighbour(-1),
    'Mod-Backspace': selectNeighbour(-1),
    Delete: selectNeighbour(1),
    'Mod-Delete': selectNeighbour(1),
  }),
});
