import { openFileInMainTab } from '../tabs/openFileInMainTab';
import { useExplorerStore } from './useExplorerStore';

/** Opens a selected row's file. When it shows, the user may have selected more rows, which stay. */
export async function openRow(path: string, options: Parameters<typeof openFileInMainTab>[1]): Promise<void> {
  if (useExplorerStore.getState().selected.includes(path)) useExplorerStore.setState({ shownFile: path });
  if (!(await openFileInMainTab(path, options))) useExplorerStore.setState({ shownFile: null });
}
