import { type EditorState, NodeSelection, Plugin, type Transaction } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { scrollerOf } from '../views/scrollerOf';
import { placesOfDeleted } from './placeOfDeleted';

/** The place of a deletion shows already, unless it was made out of sight: a high block below it would push it away. */
function isPlaceInSight(view: EditorView): boolean {
  const { selection } = view.state;
  const place = placesOfDeleted.get(selection);
  const block = selection instanceof NodeSelection && view.nodeDOM(selection.from);
  const frame = scrollerOf(view)?.getBoundingClientRect();
  if (place === undefined || !(block instanceof Element) || !frame) return false;
  const edge = block.getBoundingClientRect()[place === selection.from ? 'top' : 'bottom'];
  return edge >= frame.top && edge <= frame.bottom;
}

/**
 * An equal selection takes the place of the one that a deletion left: when the editor gets the focus back, when its file
 * changes elsewhere, and when what was done since is undone, or the deletion itself made again.
 */
export function keepsPlaceOfDeleted(): Plugin {
  let left: EditorState | undefined;
  const placeFor = (
    changes: readonly Transaction[],
    before: EditorState,
    { doc, selection }: EditorState,
  ) => {
    const mapped = (pos: number) => changes.reduce((place, { mapping }) => mapping.map(place), pos);
    const place = placesOfDeleted.get(before.selection);
    if (place !== undefined && mapped(before.selection.from) === selection.from) return mapped(place);
    return left?.selection.eq(selection) && left.doc.eq(doc)
      ? placesOfDeleted.get(left.selection)
      : undefined;
  };
  return new Plugin({
    appendTransaction(changes, before, after) {
      const { selection } = after;
      if (!(selection instanceof NodeSelection)) return null;
      const place = placesOfDeleted.get(selection) ?? placeFor(changes, before, after);
      if (place === undefined) return null;
      placesOfDeleted.set(selection, place);
      left = after;
      return null;
    },
    props: { handleScrollToSelection: isPlaceInSight },
  });
}
