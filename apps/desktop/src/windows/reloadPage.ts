import type { ShellWindow } from '@pelmor/shell';
import { confirmUnsavedBeforeClose } from './confirmUnsaved';

/** Every reload goes through here: a page's unsaved texts end with it. */
export async function reloadPage(window: ShellWindow, options?: { ignoreCache?: boolean }): Promise<void> {
  if (await confirmUnsavedBeforeClose([window], window, 'reload')) window.page.reload(options);
}
