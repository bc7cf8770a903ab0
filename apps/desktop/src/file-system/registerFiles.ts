/*
 * Registers the IPC handlers and context menus for files, then ties the cached file tree to what
 * can make it stale. Text writes and four broadcast events clear that cache, and new git marks
 * raise one of those same events.
 */
import { onTextWritten } from '../disk/writeText';
import { onNewMarks } from '../git/gitStatusCache';
import { registerUntimed } from '../ipc/ipcActivityTracker';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { clearFileTreeCache } from './fileTree';
import {
  registerDocumentTextHandlers,
  registerFileIpc,
  registerRenameHandlers,
} from './registerFileChannels';
import { registerFileContextMenus } from './registerFileMenuChannels';

export function registerFiles(): void {
  registerUntimed(registerDocumentTextHandlers);
  registerFileIpc();
  registerRenameHandlers();
  registerFileContextMenus();

  onTextWritten(clearFileTreeCache);
  for (const event of ['file:new', 'file:delete', 'files:tree:changed', 'git:changed']) {
    windowEventBroadcaster.on(event, clearFileTreeCache);
  }
  onNewMarks(() => windowEventBroadcaster.emitEvent('files:tree:changed'));
}
