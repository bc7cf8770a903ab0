/*
 * Asks in a dialog, stores the chosen update channel and then restarts the application. When the
 * user cancels, neither the settings nor the running application changes.
 */
import type { UserSettings } from '@pelmor/contract';
import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { restartApplication } from '../windows/quitGuard';
import { updateUserSettings } from './userSettings';

/** Other releases come with another start, so this asks first. */
export async function toggleEarlyAccess(
  enable: boolean,
  parent: ShellWindow | null,
): Promise<{ confirmed: boolean; settings?: UserSettings }> {
  const effect = 'Toggling Early Access will restart the application to apply changes.';
  const risk = " You'll get early access to new features and updates, but builds may be less stable.";
  const choice = await shell.dialogs.message(parent, {
    type: 'warning',
    buttons: ['Restart Now', 'Cancel'],
    defaultId: 0,
    cancelId: 1,
    title: 'Restart Required',
    message: `${enable ? 'Enable' : 'Disable'} Early Access?`,
    detail: `${effect}${enable ? risk : ''}\n\nDo you want to continue?`,
  });
  // The answer is an index into `buttons`: 0 is "Restart Now", and `cancelId` gives 1 the meaning
  // of a cancel.
  if (choice !== 0) return { confirmed: false };
  // Awaited before the restart is planned, so the next start finds the new channel in the file.
  // When the write fails, nothing restarts.
  const settings = await updateUserSettings({ updates: { channel: enable ? 'early-access' : 'stable' } });
  // The page gets its answer before the windows go.
  setTimeout(() => void restartApplication(), 100);
  return { confirmed: true, settings };
}
