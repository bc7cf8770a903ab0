/*
 * Lists the app's keyboard shortcuts by category and narrows them to those that match a search
 * text. The table is built once, when the module loads, with the key labels already worked out as
 * text. Each render then filters that fixed table by the query it is handed, so the component
 * keeps no state.
 */
import { acceleratorOf, showAccelerator } from '@pelmor/shell/accelerators';
import type { ReactNode } from 'react';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { KeyCombo } from '../elements/KeyCombo';
import { SettingsCaption, SettingsCard } from './atoms';
import { matchesQuery } from './matchesQuery';

/**
 * The description doubles as the React key of its row, so it has to be unique within its category.
 * Mac and other systems get separate rows for the developer tools, whatever machine this runs on.
 */
const SHORTCUTS: Record<string, [description: string, keys: string][]> = {
  File: [
    ['New file', shortcutLabel('NewFile')],
    ['Save file', shortcutLabel('Save')],
    ['Open folder', shortcutLabel('OpenFolder')],
    ['Quick open file', shortcutLabel('CommandPaletteFiles')],
    ['Command palette', shortcutLabel('CommandPaletteCommands')],
  ],
  Edit: [
    ['Cut', shortcutLabel('Cut')],
    ['Copy', shortcutLabel('Copy')],
    ['Paste', shortcutLabel('Paste')],
    ['Select all', shortcutLabel('SelectAll')],
  ],
  Editor: [
    ['Find in file', shortcutLabel('Find')],
    ['Find next', shortcutLabel('FindNext')],
    ['Find previous', shortcutLabel('FindPrev')],
    ['Close find', 'Esc'],
  ],
  Requests: [['Send request', shortcutLabel('SendRequest')]],
  Developer: [
    ['Toggle developer tools (Mac)', showAccelerator(acceleratorOf('ToggleDeveloperTools', true), true)],
    ['Toggle developer tools (Windows/Linux)', acceleratorOf('ToggleDeveloperTools', false)],
  ],
};

export function KeyboardSection({ query }: { query: string }): ReactNode {
  return Object.entries(SHORTCUTS).map(([category, shortcuts]) => {
    // The category is part of the searched text, so a row can also be found by the name of its
    // group.
    const shown = shortcuts.filter(([description, keys]) =>
      matchesQuery(`${description} ${keys} ${category}`, query),
    );
    // Without a match this is `false`, which React draws as nothing, so the caption goes together
    // with its card.
    return (
      shown.length > 0 && (
        <div key={category}>
          <SettingsCaption>{category}</SettingsCaption>
          <SettingsCard isSearched>
            {shown.map(([description, keys]) => (
              <div
                key={description}
                className="flex items-center justify-between gap-4 bg-panel px-3.5 py-1.5"
              >
                {description}
                <KeyCombo keys={keys} />
              </div>
            ))}
          </SettingsCard>
        </div>
      )
    );
  });
}
