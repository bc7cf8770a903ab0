import type { ShellWindow } from '@pelmor/shell';
import { appLogger } from '../log/appLogger';
import { confirmUnsavedBeforeClose } from './confirmUnsaved';

let quitting = false;
const approved = new WeakSet<ShellWindow>();
const asking = new WeakMap<ShellWindow, Promise<boolean>>();

/** Quitting was approved for all windows at once, so none asks again. */
export const markQuitting = (): void => {
  quitting = true;
};

export function installWindowCloseGuard(window: ShellWindow): void {
  window.on('close', (event) => {
    if (quitting || approved.has(window) || window.page.isDestroyed() || window.page.isCrashed()) return;
    event.prevent();
    void askAndClose(window);
  });
}

/** Closes a window when its user agrees; false when it stays. */
export function askAndClose(window: ShellWindow): Promise<boolean> {
  const running = asking.get(window);
  if (running) return running;
  const answer = confirmUnsavedBeforeClose([window], window, 'close')
    .then((agreed) => {
      if (agreed && !window.isDestroyed()) {
        approved.add(window);
        window.close();
      }
      return agreed;
    })
    .catch((failure) => {
      // Whatever went wrong with the question, the window may hold unsaved work.
      appLogger.error('state', 'A window could not be asked about unsaved changes', {}, failure);
      return false;
    })
    .finally(() => asking.delete(window));
  asking.set(window, answer);
  return answer;
}
