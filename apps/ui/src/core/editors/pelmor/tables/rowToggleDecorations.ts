import type { Node } from '@tiptap/pm/model';
import { type Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration } from '@tiptap/pm/view';
import { blockDecorations } from '../views/blockDecorations';
import { createEnableToggle, createLabelRow, createRequiredToggle } from './tableControls';

const requiredColumnTableTypes = new Set([
  'headers-table',
  'query-table',
  'cookies-table',
  'multipart-table',
  'url-table',
]);

const labelledTableTypes = new Set([
  ...requiredColumnTableTypes,
  'path-table',
  'options-table',
  'assertions-table',
  'runtime-variables',
]);

const widget = (pos: number, side: number, key: string, create: Parameters<typeof Decoration.widget>[1]) =>
  Decoration.widget(pos, create, { side, key, ignoreSelection: true, stopEvent: () => true });

function decorateTable(table: Node, pos: number, wrapper: Node | null): Decoration[] {
  const type = wrapper?.type.name ?? '';
  const hasRequired = requiredColumnTableTypes.has(type);
  const columns = table.firstChild?.childCount ?? 0;
  const decorations = [Decoration.node(pos, pos + table.nodeSize, { 'data-columns': String(columns) })];

  if (labelledTableTypes.has(type) && columns > 0) {
    const third = type === 'cookies-table' ? '' : 'Description';
    const names = type === 'assertions-table' ? ['Value', 'Must be', third] : ['Key', 'Value', third];
    const labels = Array.from({ length: columns }, (_, column) => names[column] ?? '');
    decorations.push(
      widget(pos + 1, -1, `labels:${hasRequired}:${labels}`, () => createLabelRow(hasRequired, labels)),
    );
  }
  // Credentials are sent whole.
  if (type === 'auth') return decorations;
  table.forEach((row, offset) => {
    const start = pos + offset + 2;
    const isEnabled = !row.attrs.disabled;
    const isRequired = row.attrs.omitIfUnresolved !== true;
    decorations.push(
      widget(start, -2, `row-toggle:${isEnabled}`, (view, getPos) =>
        createEnableToggle(view, getPos, isEnabled),
      ),
    );
    if (!hasRequired) return;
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
