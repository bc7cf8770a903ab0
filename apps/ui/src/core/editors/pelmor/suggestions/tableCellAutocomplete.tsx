import type { TableSuggestion } from '@pelmor/sdk/ui';
import { type Editor, Extension } from '@tiptap/core';
import { PluginKey } from '@tiptap/pm/state';
import { isInTable } from '@tiptap/pm/tables';
import type { ReactNode } from 'react';
import { getTableSuggestions } from '../../../../plugins/blockRegistries';
import { isOwned } from '../selection/findAncestor';
import { findTableCursor } from '../tables/tableCursor';
import {
  openSuggestion,
  type Suggestion,
  type SuggestionListProps,
  suggestionPlugin,
} from './suggestionPlugin';
import { matching, VariableList } from './VariableList';

const key = new PluginKey<Suggestion | null>('tableCellAutocomplete');

/** What plugins have registered for the cursor's column. */
function cellSuggestions(editor: Editor): TableSuggestion[] {
  const cursor = findTableCursor(editor.state.selection.$from);
  if (!cursor || cursor.isImported) return [];
  const type = cursor.wrapper.type.name;
  const rowContext = Object.fromEntries(
    cursor.row.children.map((cell, column) => [column, cell.textContent]),
  );
  return getTableSuggestions(isOwned(cursor.wrapper) ? type : 'table', cursor.column, {
    rowContext,
    tabId: editor.storage.tabId,
  });
}

function CellList(props: SuggestionListProps): ReactNode {
  const items = matching(cellSuggestions(props.editor), props.query);
  const typed = props.query.toLowerCase();
  const isComplete = items.some(({ label }) => label.toLowerCase() === typed);
  // Tab also leads to the next cell, and would replace `api-key` by `X-API-Key` there. Media types are known by any word.
  const beginsAsTyped = (item: TableSuggestion) => {
    const label = item.label.toLowerCase();
    const words = label.includes('/') ? label.split(/(?<=[/-])/) : [label];
    // `body` is a whole path, too.
    return label !== `${typed}.` && words.some((_, index) => words.slice(index).join('').startsWith(typed));
  };
  return <VariableList {...props} items={isComplete ? [] : items} tabRow={items.findIndex(beginsAsTyped)} />;
}

/** Suggests while the first word of a cell is typed, and on Mod+Space. */
export const tableCellAutocomplete = Extension.create({
  name: 'tableCellAutocomplete',

  addKeyboardShortcuts: () => ({
    'Mod-Space': ({ editor }) => {
      if (!editor.state.selection.empty || cellSuggestions(editor).length === 0) return false;
      editor.view.dispatch(openSuggestion(editor.state.tr, key));
      return true;
    },
  }),

  addProseMirrorPlugins() {
    return [
      suggestionPlugin({ editor: this.editor, key, trigger: /^(\S+)$/, allow: isInTable, List: CellList }),
    ];
  },
});
