import { activateSidebarTab, fetchSidebarTabs } from '../sidebar/useSidebarTabs';
import { showLeftPanel } from './leftPanel';

export async function showLeftView(type: string): Promise<void> {
  showLeftPanel();
  const tab = (await fetchSidebarTabs('left')).tabs.find((candidate) => candidate.type === type);
  if (tab) await activateSidebarTab({ sidebarId: 'left', tabId: tab.id });
}
