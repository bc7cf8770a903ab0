import { cachedActiveTab } from '../../cache/cachedTabs';
import { getQueryClient } from '../../cache/queryClient';
import { setResponsePanelOpen } from '../../panels/responsePanelPosition';
import { activateSidebarTab, sidebarTabsQuery } from '../../sidebar/useSidebarTabs';

/** Shows the responses, wherever they sit, unless the user has gone on to another tab. */
export function openResponsePanel(tabId: string): void {
  if (cachedActiveTab('main')?.id !== tabId) return;
  setResponsePanelOpen(true);
  activateResponseView().catch(() => {});
}

async function activateResponseView(): Promise<void> {
  const { tabs, activeTabId } = await getQueryClient().ensureQueryData(sidebarTabsQuery('right'));
  const view = tabs.find(({ type }) => type === 'responsePanel');
  if (view && view.id !== activeTabId) await activateSidebarTab({ sidebarId: 'right', tabId: view.id });
}
