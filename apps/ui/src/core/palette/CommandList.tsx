/*
 * Shows the palette's commands in a picker and narrows them by the query from the palette store.
 * The rows are listed once, when the component mounts, so a command whose condition changes later
 * keeps its row until the next mount.
 */
import { Settings } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { ErrorBoundary } from '../elements/ErrorBoundary';
import { KeyCombo } from '../elements/KeyCombo';
import { Picker, PickerRow } from '../elements/Picker';
import { dismissPalette } from './closePalette';
import { listPaletteCommands } from './listPaletteCommands';
import { setQuery, usePaletteStore } from './usePaletteStore';

export function CommandList(): ReactNode {
  const query = usePaletteStore((store) => store.query);
  const [rows] = useState(listPaletteCommands);
  // Blanks alone show every row, as each text includes the empty string. Otherwise blanks count:
  // "json " with its trailing space doesn't find a label that ends in "JSON".
  const sought = query.trim() ? query.toLowerCase() : '';
  const shown = rows.filter(({ label, description = '' }) =>
    [label, description].some((text) => text.toLowerCase().includes(sought)),
  );
  return (
    <Picker
      title="Commands"
      hasNoHeading
      placeholder="Search commands..."
      text={query}
      onText={setQuery}
      empty="No commands found"
      onClose={dismissPalette}
    >
      {shown.map(({ id, label, description, icon: Icon = Settings, shortcut, action }) => (
        <PickerRow
          key={id}
          value={id}
          icon={
            <ErrorBoundary fallback={<Settings size={14} />}>
              <Icon size={14} />
            </ErrorBoundary>
          }
          label={label}
          hint={description}
          isChosenOnPress
          onSelect={() => action()}
        >
          {shortcut && <KeyCombo keys={shortcut} size="sm" />}
        </PickerRow>
      ))}
    </Picker>
  );
}
