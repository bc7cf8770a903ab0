/*
 * Reveals the left panel first, then finds the tab of the wanted type and activates it. The panel
 * stays revealed even when no tab matches.
 */
import type { SidebarTabType } from '@pelmor/contract';
import { activateSidebarTab, fetchSidebarTabs } from '../sidebar/useSidebarTabs';
import { showLeftPanel } from './leftPanel';

/** False when the left sidebar has no such view. */
export async function showLeftView(type: SidebarTabType): Promise<boolean> {
  showLeftPanel();
  const tab = (await fetchSidebarTabs('left')).tabs.find((listed) => listed.type === type);
  if (tab) await activateSidebarTab({ sidebarId: 'left', tabId: tab.id });
  return tab !== undefined;
}
