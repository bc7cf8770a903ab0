import type { FileContextTarget } from '@pelmor/contract';
import type { ShellPage } from '@pelmor/shell';

/** The item of the project tree that has the keyboard in each page: keys of the window act on it. */
const focused = new WeakMap<ShellPage, FileContextTarget>();

export function setFocusedTreeItem(page: ShellPage, target: FileContextTarget | null): void {
  if (target) focused.set(page, target);
  else focused.delete(page);
}

export const getFocusedTreeItem = (page: ShellPage): FileContextTarget | null => focused.get(page) ?? null;
