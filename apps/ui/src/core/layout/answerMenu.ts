/*
 * Turns what the core sends into named commands. One listener is registered for each entry of the
 * table, so `menu:find` ends in `runNamed('find')`. Saving has a route of its own, because
 * `file-menu-command` carries the command in its payload; a value other than `save-file` is
 * ignored there.
 */
import { runNamed } from '../commands/commands';
import type { CoreEventName } from '../events/coreEvents';
import { onCoreEvent } from '../events/relayCoreEvents';
import { runInOrder } from '../focus/holdKeys';
import { noteAct } from '../focus/rememberPlace';

/** What the application's own menu sends, and the command that it stands for. */
const COMMANDS: { [Name in CoreEventName]?: string } = {
  'menu:new-file': 'newFile',
  'menu:open-settings': 'openSettings',
  'menu:check-updates': 'checkForUpdates',
  'menu:toggle-explorer': 'toggleExplorer',
  'menu:toggle-terminal': 'toggleTerminal',
  'menu:find': 'find',
  'menu:show-about': 'about',
  'menu:open-welcome': 'showStart',
  'menu:show-getting-started': 'showGettingStarted',
  'menu:show-tips': 'showTips',
  'menu:open-changelog': 'showChangelog',
  'menu:open-documentation': 'documentation',
  'menu:open-logs': 'showSystemLogs',
};

export function answerMenu(): void {
  for (const [event, name] of Object.entries(COMMANDS)) {
    onCoreEvent(event as CoreEventName, () => {
      // `noteAct` runs as the event arrives, outside the callback that is handed to `runInOrder`.
      noteAct();
      runInOrder(() => runNamed(name));
    });
  }
  onCoreEvent('file-menu-command', ({ command }) => {
    if (command === 'save-file') runInOrder(() => runNamed('save'));
  });
}
