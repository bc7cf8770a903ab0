import type { BlockNode } from '@pelmor/contract';
import { isMapping } from './isMapping';

/** A table as the YAML of a block holds it: one entry a row, a cell being a text or a list of inline content. */
export interface TableRowsForm {
  type: 'table';
  rows: TableRowForm[];
}

interface TableRowForm {
  attrs?: Record<string, unknown>;
  row: unknown[];
}

type ReadNode = (value: unknown) => BlockNode;

function readInline(item: unknown, readNode: ReadNode): BlockNode[] {
  if (item === null || item === undefined || item === '') return [];
  return [isMapping(item) ? readNode(item) : { type: 'text', text: String(item) }];
}

function readCell(cell: unknown, readNode: ReadNode): BlockNode {
  const content = (Array.isArray(cell) ? cell : [cell]).flatMap((item) => readInline(item, readNode));
  return {
    type: 'tableCell',
    attrs: { colspan: 1, rowspan: 1, colwidth: null },
    content: [content.length > 0 ? { type: 'paragraph', content } : { type: 'paragraph' }],
  };
}

/** Turns the rows form of a table into its node form; a table without a list of rows is an empty table. */
export function rowsToTableNode(
  table: unknown,
  readNode: ReadNode = (value) => value as BlockNode,
): BlockNode {
  const rows = isMapping(table) && Array.isArray(table.rows) ? table.rows : [];
  return {
    type: 'table',
    content: rows.map((entry) => {
      const row = isMapping(entry) ? entry.row : entry;
      return {
        type: 'tableRow',
        attrs: isMapping(entry) && isMapping(entry.attrs) ? entry.attrs : {},
        content: (Array.isArray(row) ? row : []).map((cell) => readCell(cell, readNode)),
      };
    }),
  };
}

function plainText(node: BlockNode): string {
  if (node.type === 'hardBreak') return '\n';
  return node.text ?? (node.content ?? []).map(plainText).join('');
}

function writeCell(cell: BlockNode): unknown {
  const blocks = cell.content ?? [];
  const only = blocks.length === 1 && blocks[0]?.type === 'paragraph' ? blocks[0] : undefined;
  if (blocks.length === 0) return null;
  if (!only) return blocks.map(plainText).join('\n');
  const items = (only.content ?? []).map((node) => (node.type === 'text' ? (node.text ?? '') : node));
  if (items.length === 0) return null;
  if (items.every((item) => typeof item === 'string')) return items.join('');
  return items;
}

/** Turns a table node into the rows form. */
export function tableToYamlRows(table: BlockNode): TableRowsForm {
  return {
    type: 'table',
    rows: (table.content ?? []).map((row) => ({
      ...(Object.keys(row.attrs ?? {}).length > 0 ? { attrs: row.attrs } : {}),
      row: (row.content ?? []).map(writeCell),
    })),
  };
}
