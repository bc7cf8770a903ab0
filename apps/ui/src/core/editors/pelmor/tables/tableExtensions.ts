import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table';
import { keymapName } from '../../../commands/keyboardShortcuts';
import { rowToggleDecorations } from './rowToggleDecorations';
import {
  deleteEmptyTableRow,
  deleteSelectedTable,
  goToNextCellOrNewRow,
  type InsertTableOptions,
  insertTable,
  toggleRowDisabled,
} from './tableCommands';
import './tables.css';

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    tableRow: {
      insertTable: (options?: InsertTableOptions) => ReturnType;
      toggleRowDisabled: () => ReturnType;
    };
  }
}

const tableExtension = Table.extend({
  renderHTML: ({ HTMLAttributes }) => ['table', HTMLAttributes, ['tbody', 0]],

  addCommands() {
    return { ...this.parent?.(), insertTable, toggleRowDisabled };
  },

  addKeyboardShortcuts: () => ({
    [keymapName('ToggleRow')]: ({ editor }) => editor.commands.toggleRowDisabled(),
    Tab: ({ editor }) => goToNextCellOrNewRow(editor),
    Enter: ({ editor }) => goToNextCellOrNewRow(editor),
    'Shift-Tab': ({ editor }) => editor.commands.goToPreviousCell(),
    Backspace: ({ editor }) => deleteEmptyTableRow(editor),
    'Mod-Backspace': ({ editor }) => deleteEmptyTableRow(editor),
    Delete: ({ editor }) => deleteSelectedTable(editor),
    'Mod-Delete': ({ editor }) => deleteSelectedTable(editor),
  }),
}).configure({ View: null, resizable: false, allowTableNodeSelection: true });

/** A flag of a row, which also survives copy and paste. */
const rowFlag = (name: string, attribute: string) => ({
  default: false,
  parseHTML: (element: HTMLElement) => element.hasAttribute(attribute),
  renderHTML: (attributes: Record<string, unknown>) => (attributes[name] ? { [attribute]: '' } : {}),
});

const tableRowExtension = TableRow.extend({
  addAttributes: () => ({
    disabled: rowFlag('disabled', 'data-disabled'),
    omitIfUnresolved: rowFlag('omitIfUnresolved', 'data-optional'),
  }),
  addProseMirrorPlugins: () => [rowToggleDecorations()],
});

export const tableExtensions = [tableExtension, tableRowExtension, TableCell, TableHeader];
