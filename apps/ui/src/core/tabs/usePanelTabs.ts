import type { PanelTab } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import type { PanelTabList } from '../cache/cachedTabs';
import { cacheKeys } from '../cache/cacheKeys';
import { shownProject, useAppState } from '../project/useAppState';

export interface TabListChange {
  panelId: string;
  project: string | null;
  apply: (list: PanelTabList) => PanelTabList;
}

/** Shown already, while the core may still give out the list from before: a tab would go, with what is typed there. */
export const changesUnderWay = new Set<TabListChange>();

async function readTabs(panelId: string): Promise<PanelTabList> {
  const project = shownProject()?.project;
  const list: PanelTabList = { ...(await bridge.state.getPanelTabs(panelId)), project };
  return [...changesUnderWay]
    .filter((change) => change.panelId === panelId && change.project === project)
    .reduce((changed, { apply }) => apply(changed), list);
}

export const panelTabsQuery = (panelId: string) => ({
  queryKey: cacheKeys.panelTabs(panelId),
  queryFn: () => readTabs(panelId),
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
