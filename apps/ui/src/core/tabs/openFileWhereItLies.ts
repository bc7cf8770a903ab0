import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { focusTabContent } from '../focus/useTabFocusStore';
import { fileName } from '../helpers/paths';

/** Shows any file, also one outside the project, in a tab with the focus. The caller tells of a failure. */
export async function openFileWhereItLies(path: string, title = fileName(path)): Promise<void> {
  const opened = bridge.ipc.invoke('fileLink:open', path, title);
  focusTabContent(opened.then(({ tabId }) => tabId));
  const { tabId } = await opened;
  await refresh(cacheKeys.panelTabs('main'), cacheKeys.tabContent('main', tabId));
}
