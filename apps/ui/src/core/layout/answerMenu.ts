import { commandNamed } from '../commands/commands';
import { runCommand } from '../commands/runCommand';
import type { CoreEventName } from '../events/coreEvents';
import { onCoreEvent } from '../events/relayCoreEvents';

/** What the application's own menu sends, and the command that it stands for. */
const COMMANDS: { [Name in CoreEventName]?: string } = {
  'menu:open-settings': 'openSettings',
  'menu:check-updates': 'checkForUpdates',
  'menu:toggle-explorer': 'toggleExplorer',
  'menu:toggle-terminal': 'toggleTerminal',
  'menu:find': 'find',
  'menu:show-about': 'about',
  'menu:open-welcome': 'showStart',
  'menu:open-changelog': 'showChangelog',
  'menu:open-logs': 'showSystemLogs',
};

export function answerMenu(): void {
  for (const [event, name] of Object.entries(COMMANDS)) {
    const command = commandNamed(name);
    if (command) onCoreEvent(event as CoreEventName, () => void runCommand(command));
  }
  const save = commandNamed('save');
  onCoreEvent('file-menu-command', ({ command }) => {
    if (command === 'save-file' && save) void runCommand(save);
  });
}
