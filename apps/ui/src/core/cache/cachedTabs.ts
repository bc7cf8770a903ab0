import type { Channels, PanelTab, ResultOf, TabContent } from '@pelmor/contract';
import type { QueryKey } from '@tanstack/react-query';
import { withSlashes } from '../helpers/paths';
import { cacheKeys } from './cacheKeys';
import { getQueryClient } from './queryClient';

export type PanelId = 'main' | 'bottom';
export type PanelTabList = ResultOf<Channels['state:getPanelTabs']> & {
  /** Whose tabs these are. */
  project?: string | null;
  /** The window shows another project by now, whose own list is on its way. */
  isOutgoing?: boolean;
};

/** A request that is sent from one of these tabs now would get the next project's environment. */
export const markTabsOutgoing = (nextProject: string | null): unknown =>
  getQueryClient().setQueriesData<PanelTabList>(
    { queryKey: cacheKeys.panelTabs() },
    // Whoever comes back before the next project's list has come goes on in the text that still shows.
    (list) => list && { ...list, isOutgoing: list.project !== nextProject },
  );

/** The tab list as the page last had it; empty before that. No tab of the last project is active any more. */
export function cachedPanelTabs(panelId: string): { tabs: PanelTab[]; activeTabId: string | null } {
  const list = getQueryClient().getQueryData<PanelTabList>(cacheKeys.panelTabs(panelId));
  return { tabs: list?.tabs ?? [], activeTabId: (!list?.isOutgoing && list?.activeTabId) || null };
}

export function cachedActiveTab(panelId: string): PanelTab | null {
  const { tabs, activeTabId } = cachedPanelTabs(panelId);
  return tabs.find(({ id }) => id === activeTabId) ?? null;
}

/** The cached contents, in every panel, of tabs that show this file. */
export function tabContentKeysOf(path: string): QueryKey[] {
  const lists = getQueryClient().getQueriesData<PanelTabList>({ queryKey: cacheKeys.panelTabs() });
  return lists.flatMap(([[, panelId], list]) =>
    (list?.tabs ?? [])
      .filter(({ source }) => source !== null && withSlashes(source) === withSlashes(path))
      .map(({ id }) => cacheKeys.tabContent(String(panelId), id)),
  );
}

/** Brings the cached contents of a tab up to date without reading the file again: its next editor begins with them. */
export function updateCachedContent(tabId: string, text: string, isUtf8 = true): void {
  getQueryClient().setQueriesData<TabContent>(
    { queryKey: cacheKeys.tabContent(), predicate: ({ queryKey }) => queryKey[2] === tabId },
    (content) =>
      typeof content?.content === 'string'
        ? ({
            ...content,
            content: text,
            isAutosaved: false,
            notUtf8: isUtf8 ? undefined : true,
          } as TabContent)
        : content,
  );
}
