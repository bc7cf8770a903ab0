/*
 * Reads a side's tabs over the bridge, caches them per side, and activates a tab.
 */
import type { SidebarId } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';

export const fetchSidebarTabs = (side: SidebarId) => bridge.sidebar.getTabs(side);

export const sidebarTabsQuery = (side: SidebarId) => ({
  queryKey: cacheKeys.sidebarTabs(side),
  queryFn: () => fetchSidebarTabs(side),
});

export const useSidebarTabs = (side: SidebarId) => useQuery(sidebarTabsQuery(side));

export async function activateSidebarTab({ sidebarId, tabId }: { sidebarId: SidebarId; tabId: string }) {
  // The refresh has to wait for the activation, or it could read the old active tab. If the
  // activation fails, the cache is left alone.
  await bridge.sidebar.activateTab(sidebarId, tabId);
  await refresh(cacheKeys.sidebarTabs(sidebarId));
}
