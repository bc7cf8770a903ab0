import type { PanelTab } from '@pelmor/contract';
import type { ResponsePanelSection } from '@pelmor/sdk/ui';
import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { usePluginStore } from '../../../plugins/usePluginStore';
import { bridge } from '../../bridge';
import { hasAnyResponse, useResponseStore } from '../stores/responseStore';
import { WAITING_SHOWN_AFTER_MS } from '../stores/useRunStore';

/** A tab's responses, and whether it waits for one. */
export function useTabResponses(tabId = '') {
  const subscribe = useCallback(
    (listener: () => void) => {
      let timer: ReturnType<typeof setTimeout> | undefined;
      const stop = useResponseStore.subscribe(({ loadingTabs }) => {
        clearTimeout(timer);
        if (loadingTabs.includes(tabId)) timer = setTimeout(listener, WAITING_SHOWN_AFTER_MS);
        else listener();
      });
      return () => {
        clearTimeout(timer);
        stop();
      };
    },
    [tabId],
  );
  return {
    responses: useSyncExternalStore(subscribe, () => useResponseStore.getState().responses[tabId]),
    isLoading: useSyncExternalStore(subscribe, () => useResponseStore.getState().loadingTabs.includes(tabId)),
  };
}

/** The plugins' sections of the panel that have results for a tab. */
export function usePluginResponseSections(tabId: string | undefined): ResponsePanelSection[] {
  const sections = usePluginStore((store) => store.responsePanelSections);
  const [, setChanges] = useState(0);
  useEffect(() => {
    const stops = sections.map((section) => section.subscribe(() => setChanges((count) => count + 1)));
    return () => {
      for (const stop of stops) stop();
    };
  }, [sections]);
  return tabId ? sections.filter((section) => hasResults(section, tabId)) : [];
}

/** One that fails must not take the responses off the panel. */
function hasResults(section: ResponsePanelSection, tabId: string): boolean {
  try {
    return section.hasResults(tabId);
  } catch (failure) {
    console.error(`[Plugins] The response section "${section.id}" failed:`, failure);
    return false;
  }
}

/** Shows a response that is saved in the tab's document, while the tab has no other. Each tab is looked at once. */
export function useSavedResponse(tab: PanelTab | null): void {
  const tried = useRef(new Set<string>());
  // The nodes of a response are a plugin's.
  const hasPlugins = usePluginStore((store) => store.isInitialized);
  useEffect(() => {
    if (!hasPlugins || tab?.type !== 'document' || !tab.title.endsWith('.pelm') || tried.current.has(tab.id))
      return;
    tried.current.add(tab.id);
    if (!hasAnyResponse(useResponseStore.getState().responses[tab.id])) hydrate(tab).catch(() => {});
  }, [tab, hasPlugins]);
}

async function hydrate(tab: PanelTab): Promise<void> {
  const { type, content } = await bridge.tab.getContent(tab);
  if (type !== 'document' || !content?.includes('response-doc')) return;
  const { findSavedResponse } = await import('./findSavedResponse');
  const saved = findSavedResponse(content);
  const { responses, hydrateResponse } = useResponseStore.getState();
  if (saved && !responses[tab.id]) hydrateResponse(tab.id, saved, null);
}
