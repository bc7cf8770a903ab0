import { activateSidebarTab, fetchSidebarTabs } from '../sidebar/useSidebarTabs';
import { showLeftPanel } from './leftPanel';

export async function openExtensionBrowser(): Promise<void> {
  showLeftPanel();
  const tab = (await fetchSidebarTabs('left')).tabs.find(({ type }) => type === 'extensionBrowser');
  if (tab) await activateSidebarTab({ sidebarId: 'left', tabId: tab.id });
}
