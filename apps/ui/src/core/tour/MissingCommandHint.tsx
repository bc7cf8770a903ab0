/*
 * Tells the user that the command isn't installed and leads to the setting for it.
 */
import type { ReactNode } from 'react';
import { runNamed } from '../commands/commands';
import { useCliStatus } from '../settings/useCliStatus';
import { useSettingsSearch } from '../settings/useSettingsSearch';

function showCommandSetting(): void {
  // Fills in the search before the settings open.
  useSettingsSearch.setState({ query: 'command line' });
  runNamed('open-settings');
}

/** Beside commands that a terminal wouldn't find yet. */
export function MissingCommandHint(): ReactNode {
  const { data } = useCliStatus();
  // Only a definite false shows the hint; while the status is unknown there is nothing to say.
  if (data?.isInstalled !== false) return null;
  return (
    <p className="text-sm text-text-muted">
      The pelmor command isn't installed yet.{' '}
      <button type="button" className="text-accent hover:underline" onClick={showCommandSetting}>
        Install it in Settings
      </button>
    </p>
  );
}
