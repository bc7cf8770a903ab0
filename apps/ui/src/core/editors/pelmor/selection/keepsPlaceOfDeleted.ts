import { isHistoryTransaction } from '@tiptap/pm/history';
import { type EditorState, NodeSelection, Plugin, type Transaction } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { FROM_CODE_EDITOR } from '../code/boundToBlock';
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
 * The selection that a deletion left keeps its place when the file changes elsewhere, and gets it back when what was done
 * since is undone, or the deletion itself made again. One that the user makes has none.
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
    if (place !== undefined && !changes.some(({ selectionSet }) => selectionSet)) return mapped(place);
    if (!left || !changes.some(isHistoryTransaction)) return undefined;
    return left.selection.eq(selection) && left.doc.eq(doc) ? placesOfDeleted.get(left.selection) : undefined;
  };
  return new Plugin({
    appendTransaction(changes, before, after) {
      const { selection } = after;
      if (changes.some((change) => change.getMeta(FROM_CODE_EDITOR))) left = undefined;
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
