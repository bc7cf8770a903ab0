import type { Command, Editor } from '@tiptap/core';
import { createTable } from '@tiptap/extension-table';
import type { Node } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import { CellSelection, TableMap } from '@tiptap/pm/tables';
import { selectPlaceOfDeleted } from '../selection/BlockGap';
import { findTableCursor, type TableCursor } from './tableCursor';

export interface InsertTableOptions {
  /** A block type that holds one table, or "table" for a plain one. */
  type?: string;
  rows?: number;
  cols?: number;
}

export const insertTable =
  ({ type = 'table', rows = 1, cols = 2 }: InsertTableOptions = {}): Command =>
  ({ tr, state, dispatch }) => {
    if (!dispatch) return true;
    const table = createTable(state.schema, rows, cols, false);
    const start = tr.selection.$from.depth > 0 ? tr.selection.$from.before() : tr.selection.from;
    tr.replaceSelectionWith(type === 'table' ? table : state.schema.node(type, null, table));
    tr.doc.nodesBetween(start, tr.selection.to, (node, pos) => {
      if (node === table) tr.setSelection(Selection.near(tr.doc.resolve(pos + 1)));
    });
    tr.scrollIntoView();
    return true;
  };

/** Flips each row that the selection touches. */
export const toggleRowDisabled =
  (): Command =>
  ({ tr, dispatch }) => {
    // Several selected cells of one row are several ranges, and must flip it once.
    const rows = new Map<number, Node>();
    for (const { $from, $to } of tr.selection.ranges) {
      tr.doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
        if (node.type.name === 'tableRow') rows.set(pos, node);
        return !node.attrs.importedFrom && node.type.spec.columns?.enabled !== false;
      });
    }
    if (dispatch) for (const [pos, row] of rows) tr.setNodeAttribute(pos, 'disabled', !row.attrs.disabled);
    return rows.size > 0;
  };

/** From the last cell it goes into a new row. */
export const goToNextCellOrNewRow = (editor: Editor): boolean =>
  editor.commands.goToNextCell() ||
  (editor.can().addRowAfter() && editor.chain().addRowAfter().goToNextCell().run());

const isTableRowEmpty = (row: Node): boolean =>
  row.children.every((cell) => cell.children.every((block) => block.isTextblock && block.childCount === 0));

/** A block that can't be without its table goes with it, or it would be left with a table without cells. */
function deleteWholeTable(editor: Editor, { wrapper, depth }: TableCursor): boolean {
  const { $from } = editor.state.selection;
  const level = wrapper.type.spec.content === 'table' ? depth - 1 : depth;
  return editor.commands.command(({ tr }) => {
    const from = $from.before(level);
    tr.delete(from, $from.after(level));
    selectPlaceOfDeleted(tr, from);
    return true;
  });
}

/** Deletes the table when all of its cells are selected. */
export function deleteSelectedTable(editor: Editor): boolean {
  const { selection } = editor.state;
  const cursor = selection instanceof CellSelection && findTableCursor(selection.$anchorCell);
  if (!cursor || selection.ranges.length < new Set(TableMap.get(cursor.table).map).size) return false;
  return deleteWholeTable(editor, cursor);
}

/** Backspace in a table: deletes the rows of selected cells, or the cursor's row when it is empty. */
export function deleteEmptyTableRow(editor: Editor): boolean {
  const { selection } = editor.state;
  if (selection instanceof CellSelection) {
    const cursor = findTableCursor(selection.$anchorCell);
    // The selection of a whole column takes every row, and `deleteRow` leaves no table without rows.
    return editor.commands.deleteRow() || (cursor !== null && deleteWholeTable(editor, cursor));
  }
  const { $from, empty } = selection;
  const cursor = findTableCursor($from);
  if (!cursor || !empty || $from.parent.childCount > 0 || $from.node(-1).childCount > 1) return false;
  if (!isTableRowEmpty(cursor.row)) return true;
  return cursor.table.childCount > 1 ? editor.commands.deleteRow() : deleteWholeTable(editor, cursor);
}
