import type { PanelTab } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import type { PanelTabList } from '../cache/cachedTabs';
import { cacheKeys } from '../cache/cacheKeys';
import { useAppState } from '../project/useAppState';

export const panelTabsQuery = (panelId: string) => ({
  queryKey: cacheKeys.panelTabs(panelId),
  queryFn: (): Promise<PanelTabList> => bridge.state.getPanelTabs(panelId),
});

export function usePanelTabs(panelId: string) {
  const { data: appState } = useAppState();
  return useQuery({ ...panelTabsQuery(panelId), enabled: appState !== undefined });
}

export function useActiveTab(panelId: string): PanelTab | null {
  const { data } = usePanelTabs(panelId);
  return data?.tabs?.find(({ id }) => id === data.activeTabId) ?? null;
}

/** The main panel's active tab while it is a document. */
export function useActiveDocumentTab() {
  const { isLoading, error } = usePanelTabs('main');
  const tab = useActiveTab('main');
  return { data: tab?.type === 'document' ? tab : null, isLoading, error };
}
