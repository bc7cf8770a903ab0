import type { TableColumns } from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/pm/model';
import { type Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration } from '@tiptap/pm/view';
import { blockDecorations } from '../views/blockDecorations';
import { createEnableToggle, createLabelRow, createRequiredToggle } from './tableControls';

const widget = (
  pos: number,
  side: number,
  key: string,
  create: Parameters<typeof Decoration.widget>[1],
  takesEvents = true,
) => Decoration.widget(pos, create, { side, key, ignoreSelection: true, stopEvent: () => takesEvents });

function decorateTable(table: Node, pos: number, wrapper: Node | null): Decoration[] {
  const {
    labels = [],
    enabled = true,
    required = false,
  }: Partial<TableColumns> = wrapper?.type.spec.columns ?? {};
  const columns = table.firstChild?.childCount ?? 0;
  const decorations = [Decoration.node(pos, pos + table.nodeSize, { 'data-columns': String(columns) })];

  if (labels.length > 0 && columns > 0) {
    const shown = Array.from({ length: columns }, (_, column) => labels[column] ?? '');
    const create = () => createLabelRow(required, shown);
    // A click on them is one into the table.
    decorations.push(widget(pos + 1, -1, `labels:${required}:${shown}`, create, false));
  }
  if (!enabled) return decorations;
  table.forEach((row, offset) => {
    const start = pos + offset + 2;
    const isEnabled = !row.attrs.disabled;
    const isRequired = row.attrs.omitIfUnresolved !== true;
    decorations.push(
      widget(start, -2, `row-toggle:${isEnabled}`, (view, getPos) =>
        createEnableToggle(view, getPos, isEnabled),
      ),
    );
    if (!required) return;
    decorations.push(
      widget(start, -1, `row-required:${isRequired}:${isEnabled}`, (view, getPos) =>
        createRequiredToggle(view, getPos, isRequired, isEnabled),
      ),
    );
  });
  return decorations;
}

function decorateTablesIn(node: Node, pos: number, parent: Node | null): Decoration[] {
  if (node.type.name === 'table') return decorateTable(node, pos, parent);
  const decorations: Decoration[] = [];
  if (!node.isTextblock) {
    node.forEach((child, offset) => {
      decorations.push(...decorateTablesIn(child, pos + 1 + offset, node));
    });
  }
  return decorations;
}

/** Puts the switches before the cells of every row, and the labels of the columns above a request's table. */
export const rowToggleDecorations = (): Plugin =>
  blockDecorations({
    key: new PluginKey('rowToggleDecorations'),
    decorate: (block, pos) => decorateTablesIn(block, pos, null),
  });
