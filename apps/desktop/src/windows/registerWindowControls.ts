/*
 * Maps each window channel to the window that the call came from; without a window, the optional
 * calls do nothing.
 */
import { windowChannels } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { windowManager } from './windowManager';

export function registerWindowControls(): void {
  registerChannels(windowChannels, {
    'mainwindow:minimize': ({ window }) => window?.minimize(),
    'mainwindow:maximize': ({ window }) => (window?.isMaximized() ? window.unmaximize() : window?.maximize()),
    'mainwindow:isMaximized': ({ window }) => window?.isMaximized(),
    'mainwindow:close': ({ window }) => window?.close(),
    'mainwindow:closeAndDeleteState': ({ window }) => {
      // Not awaited, so the caller gets its reply before the window and its state are gone.
      void windowManager.closeWindowAndDeleteState(windowManager.idOf(window));
    },
  });
}
