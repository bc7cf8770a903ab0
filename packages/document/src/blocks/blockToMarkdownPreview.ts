/*
 * Writes a block node as a fenced `pelm` block in YAML, with tables among its direct children
 * shortened to rows of cell texts.
 */
import type { BlockNode } from '@pelmor/contract';
import { stringify } from 'yaml';

/**
 * Gives the text of a cell that holds one paragraph with one text; a cell with more than that
 * shows as empty.
 */
function cellText(cell: BlockNode): string {
  const [paragraph, ...others] = cell.content ?? [];
  const [text, ...more] = paragraph?.content ?? [];
  return others.length === 0 && more.length === 0 ? (text?.text ?? '') : '';
}

function tableNodeToRows(table: BlockNode): object {
  return {
    type: 'table',
    rows: (table.content ?? []).map((row) => ({
      ...(Object.keys(row.attrs ?? {}).length > 0 ? { attrs: row.attrs } : {}),
      row: (row.content ?? []).map(cellText),
    })),
  };
}

/** A block as text, to show what is kept of it; this is never written to a file. */
export function blockToMarkdownPreview(node: BlockNode): string {
  const attrs = Object.entries(node.attrs ?? {}).filter(
    ([name, value]) => name !== '__originalAttrs' && value !== null && value !== undefined,
  );
  // A lineWidth of 0 keeps long texts from being folded, and without aliases a repeated object is
  // written out each time.
  const yaml = stringify(
    {
      type: node.type,
      ...(attrs.length > 0 ? { attrs: Object.fromEntries(attrs) } : {}),
      ...(node.content?.length
        ? { content: node.content.map((child) => (child.type === 'table' ? tableNodeToRows(child) : child)) }
        : {}),
    },
    {
      lineWidth: 0,
      defaultStringType: 'QUOTE_DOUBLE',
      defaultKeyType: 'PLAIN',
      aliasDuplicateObjects: false,
    },
  );
  return `\`\`\`pelm\n---\n${yaml}---\n\`\`\``;
}
