import type { FileContextMenuRequest, FileContextTarget } from '@pelmor/contract';
import { getContextMenuItems } from '../../plugins/usePluginStore';
import { bridge } from '../bridge';
import { rememberPlaceOfMenu } from '../focus/rememberPlace';
import { useExplorerStore } from './useExplorerStore';

/** The row as the core's menus know it; null for one that isn't on disk yet. */
export function targetOf(path: string | null | undefined): FileContextTarget | null {
  const { data, root } = useExplorerStore.getState();
  const entry = path === root?.path ? root : data.entries.get(path ?? '');
  return entry ? { path: entry.path, type: entry.type, name: entry.name } : null;
}

export const targetsOf = (paths: string[]): FileContextTarget[] =>
  paths.map(targetOf).filter((target) => target !== null);

/** Shows the menu of one row, or that of all selected rows when it is one of several. */
export function showFileMenu(path: string, position?: FileContextMenuRequest['position']): void {
  const { root, selected } = useExplorerStore.getState();
  const target = targetOf(path);
  if (!target) return;
  rememberPlaceOfMenu();
  if (selected.length > 1 && selected.includes(path)) {
    bridge.files.showBulkDeleteMenu(targetsOf(selected));
    return;
  }
  bridge.files.showFileContextMenu({
    ...target,
    isProjectRoot: path === root?.path,
    pluginItems: getContextMenuItems('file', target).map(({ id, label }) => ({ id, label })),
    ...(position && { position }),
  });
}
