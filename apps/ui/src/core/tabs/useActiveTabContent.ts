import type { PanelTab, TabContent } from '@pelmor/contract';
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { useEditorStore } from '../drafts/useEditorStore';
import { editorFor } from './documentViews';
import { useActiveTab } from './usePanelTabs';

export const TAB_LOAD_TIMEOUT = 'TAB_LOAD_TIMEOUT';
const LOAD_LIMIT_MS = 30_000;

/** A file without text may be missing, binary or long, and become another of these. */
const isSame = (one: TabContent, other: TabContent): boolean =>
  one.type === other.type &&
  one.content === other.content &&
  one.unsupported === other.unsupported &&
  one.streamable === other.streamable;

async function loadContent(panelId: string, tab: PanelTab): Promise<TabContent> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(TAB_LOAD_TIMEOUT)), LOAD_LIMIT_MS);
  });
  const content = await Promise.race([bridge.tab.getContent(tab), timeout]).finally(() =>
    clearTimeout(timer),
  );
  const cached = getQueryClient().getQueryData<TabContent>(cacheKeys.tabContent(panelId, tab.id, tab.source));
  // The very same object, so that an editor showing it isn't rendered again.
  if (cached && isSame(cached, content)) return cached;
  const { unsaved, setUnsaved } = useEditorStore.getState();
  if (content.type === 'document' && content.isAutosaved && content.content != null) {
    // A draft typed since then is newer than the copy on disk.
    if (unsaved[tab.id] === undefined) setUnsaved(tab.id, content.content);
  }
  if (content.type === 'document') await editorFor(content)?.prepare?.(content);
  return content;
}

export const tabContentQuery = (panelId: string, tab: PanelTab | null) => ({
  queryKey: cacheKeys.tabContent(panelId, tab?.id, tab?.source),
  queryFn: () => (tab ? loadContent(panelId, tab) : null),
  structuralSharing: false,
});

/** What the panel's active tab shows; the previous tab's content until the new one has loaded. */
export function useActiveTabContent(panelId: string) {
  const tab = useActiveTab(panelId);
  return useQuery({
    ...tabContentQuery(panelId, tab),
    enabled: tab !== null,
    staleTime: Number.POSITIVE_INFINITY,
    refetchInterval: false,
    refetchOnMount: false,
    retry: false,
    placeholderData: keepPreviousData,
  });
}
