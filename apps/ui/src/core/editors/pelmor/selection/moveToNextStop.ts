import type { ResolvedPos } from '@tiptap/pm/model';
import { NodeSelection, Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { focusCodeEditor, isCodeEditorBlock } from '../code/codeEditors';
import { selectPlaceToType } from '../schema/placeToType';
import { findTableCursor } from '../tables/tableCursor';
import { findAncestor } from './findAncestor';

export type Direction = -1 | 1;

export const enterCode = (view: EditorView, found: Selection | null, direction: Direction): boolean =>
  found instanceof NodeSelection &&
  isCodeEditorBlock(found.node) &&
  focusCodeEditor(view, found.from, direction < 0 ? 'end' : 'start');

/** In the row that the cursor enters, the cell of the column that it comes from. */
function inColumn($pos: ResolvedPos, column: number, direction: Direction): Selection | null {
  const table = findTableCursor($pos);
  if (!table || column >= table.row.childCount) return null;
  const edge = $pos.posAtIndex(direction < 0 ? column + 1 : column, table.depth + 1);
  return Selection.findFrom($pos.doc.resolve(edge), direction, true);
}

/**
 * Puts the cursor at the next place beyond `pos` where one can type: a text, or the code editor of a block. Below the
 * last block it makes a paragraph; above the first it gives false.
 */
export function moveToNextStop(view: EditorView, pos: number, direction: Direction, column = 0): boolean {
  const { doc, tr } = view.state;
  let found = Selection.findFrom(doc.resolve(pos), direction);
  while (found) {
    const imported = findAncestor(found.$from, ({ attrs }) => attrs.importedFrom);
    if (!imported && found instanceof TextSelection) break;
    if (!imported && enterCode(view, found, direction)) return true;
    const [from, to] = imported ? [imported.start - 1, imported.end + 1] : [found.from, found.to];
    found = Selection.findFrom(doc.resolve(direction < 0 ? from : to), direction);
  }
  if (found) tr.setSelection(inColumn(found.$from, column, direction) ?? found);
  else if (direction < 0) return false;
  else selectPlaceToType(tr, doc.content.size);
  view.focus();
  view.dispatch(tr.scrollIntoView());
  return true;
}
