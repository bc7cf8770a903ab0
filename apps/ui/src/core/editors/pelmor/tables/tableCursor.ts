import type { Node, ResolvedPos } from '@tiptap/pm/model';

export interface TableCursor {
  table: Node;
  /** The table's depth in the document. */
  depth: number;
  /** What holds the table: a block, or the document itself. */
  wrapper: Node;
  row: Node;
  column: number;
  /** The table is a read-only copy from another document. */
  isImported: boolean;
}

/** The innermost table around a position in one of its rows. */
export function findTableCursor($pos: ResolvedPos): TableCursor | null {
  const ancestors = Array.from({ length: $pos.depth + 1 }, (_, depth) => $pos.node(depth));
  const depth = ancestors.findLastIndex((node) => node.type.name === 'tableRow') - 1;
  if (depth < 1) return null;
  return {
    table: $pos.node(depth),
    depth,
    wrapper: $pos.node(depth - 1),
    row: $pos.node(depth + 1),
    column: $pos.index(depth + 1),
    isImported: ancestors.some((node) => node.attrs.importedFrom),
  };
}
