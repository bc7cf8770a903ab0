import { windowChannels } from '@pelmor/contract';
import { registerAppHandlers, registerContextMenuHandlers } from './app/registerAppChannels';
import { registerChannels } from './ipc/registerChannels';
import { registerLoggerIpc, registerProcessMonitorHandlers } from './log/registerLogChannels';
import { registerUserSettingsHandlers } from './settings/registerSettingsChannels';
import { registerThemeHandlers } from './themes/registerThemeChannels';
import { windowManager } from './windows/windowManager';

/** Called too often, or too early, to be timed. */
export function registerUntimedChannels(): void {}

/** Every group, in the order of start-up. */
export function registerAllChannels(): void {
  registerWindowControls();
  registerLoggerIpc();
  registerProcessMonitorHandlers();
  registerUserSettingsHandlers();
  registerAppHandlers();
  registerContextMenuHandlers();
  registerThemeHandlers();
}

function registerWindowControls(): void {
  registerChannels(windowChannels, {
    'mainwindow:minimize': ({ window }) => window?.minimize(),
    'mainwindow:maximize': ({ window }) => (window?.isMaximized() ? window.unmaximize() : window?.maximize()),
    'mainwindow:isMaximized': ({ window }) => window?.isMaximized(),
    'mainwindow:close': ({ window }) => window?.close(),
    'mainwindow:closeAndDeleteState': ({ window }) => {
      void windowManager.closeWindowAndDeleteState(windowManager.idOf(window));
    },
  });
}
