import type { BlockNode } from '@pelmor/contract';

type Json = Record<string, unknown>;

function isMapping(value: unknown): value is Json {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** A table in its rows form, or any other mapping of a block. */
export interface TableRowsForm {
  type: 'table';
  attrs?: Record<string, unknown>;
  rows?: unknown;
}

function readInline(item: unknown): BlockNode[] {
  if (item === null || item === undefined || item === '') return [];
  if (isMapping(item)) return [item as unknown as BlockNode];
  return [{ type: 'text', text: String(item) }];
}

function readCell(cell: unknown): BlockNode {
  const content = (Array.isArray(cell) ? cell : [cell]).flatMap(readInline);
  return {
    type: 'tableCell',
    attrs: { colspan: 1, rowspan: 1, colwidth: null },
    content: [content.length > 0 ? { type: 'paragraph', content } : { type: 'paragraph' }],
  };
}

/** Turns the rows form of a table into its node form. */
export function rowsToTableNode(table: TableRowsForm): BlockNode {
  const rows = Array.isArray(table.rows) ? table.rows : [];
  return {
    type: 'table',
    ...(isMapping(table.attrs) ? { attrs: table.attrs } : {}),
    content: rows.map((entry) => {
      const row = isMapping(entry) ? entry.row : entry;
      return {
        type: 'tableRow',
        attrs: isMapping(entry) && isMapping(entry.attrs) ? entry.attrs : {},
        content: (Array.isArray(row) ? row : []).map(readCell),
      };
    }),
  };
}
