import type { ReactNode } from 'react';
import { shortcutSymbols } from '../commands/keyboardShortcuts';
import { KeyCombo } from '../elements/KeyCombo';
import { SettingsCaption, SettingsCard } from './atoms';
import { matchesQuery } from './matchesQuery';

/** Keys that are written out belong to the window's menu or the browser, not to the page. */
const SHORTCUTS: Record<string, [description: string, keys: string][]> = {
  File: [
    ['New file', shortcutSymbols('NewFile')],
    ['Save file', '⌘S'],
    ['Open folder', '⌘O'],
    ['Quick open file', shortcutSymbols('CommandPaletteFiles')],
    ['Command palette', shortcutSymbols('CommandPaletteCommands')],
  ],
  Edit: [
    ['Cut', '⌘X'],
    ['Copy', shortcutSymbols('Copy')],
    ['Paste', shortcutSymbols('Paste')],
    ['Select all', shortcutSymbols('SelectAll')],
  ],
  Editor: [
    ['Find in file', shortcutSymbols('Find')],
    ['Find next', shortcutSymbols('FindNext')],
    ['Find previous', shortcutSymbols('FindPrev')],
    ['Close find', 'Esc'],
  ],
  Requests: [['Send request', shortcutSymbols('SendRequest')]],
  Developer: [
    ['Toggle developer tools (Mac)', '⌥⌘I'],
    ['Toggle developer tools (Windows/Linux)', 'F12'],
  ],
};

export function KeyboardSection({ query }: { query: string }): ReactNode {
  return Object.entries(SHORTCUTS).map(([category, shortcuts]) => {
    const shown = shortcuts.filter(([description, keys]) =>
      matchesQuery(`${description} ${keys} ${category}`, query),
    );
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
