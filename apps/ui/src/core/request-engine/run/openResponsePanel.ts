import { cachedActiveTab } from '../../cache/cachedTabs';
import { getQueryClient } from '../../cache/queryClient';
import { getResponsePanelPosition } from '../../panels/responsePanelPosition';
import { usePanelStore } from '../../panels/usePanelStore';
import { activateSidebarTab, sidebarTabsQuery } from '../../sidebar/useSidebarTabs';

/** Shows the responses, wherever they sit, unless the user has gone on to another tab. */
export function openResponsePanel(tabId: string): void {
  if (cachedActiveTab('main')?.id !== tabId) return;
  const panels = usePanelStore.getState();
  // Opening an open panel would draw the whole work area again, at every request.
  if (getResponsePanelPosition() === 'right') {
    if (!panels.rightPanelOpen) panels.openRightPanel();
  } else if (!panels.bottomPanelOpen || panels.bottomActiveView !== 'sidebar') {
    panels.setBottomActiveView('sidebar');
    panels.openBottomPanel();
  }
  activateResponseView().catch(() => {});
}

async function activateResponseView(): Promise<void> {
  const { tabs, activeTabId } = await getQueryClient().ensureQueryData(sidebarTabsQuery('right'));
  const view = tabs.find(({ type }) => type === 'responsePanel');
  if (view && view.id !== activeTabId) await activateSidebarTab({ sidebarId: 'right', tabId: view.id });
}
