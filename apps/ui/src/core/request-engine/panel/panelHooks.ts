import type { PanelTab } from '@pelmor/contract';
import type { ResponsePanelSection } from '@pelmor/sdk/ui';
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { askPlugin } from '../../../plugins/askPlugin';
import { usePluginStore } from '../../../plugins/usePluginStore';
import { bridge } from '../../bridge';
import { hasAnyResponse, useResponseStore } from '../stores/responseStore';
import { followResponses } from './followResponses';

/** A tab's responses, and whether it waits for one. */
export function useTabResponses(tabId = '') {
  const { subscribe, getShown } = useMemo(() => followResponses(tabId), [tabId]);
  return useSyncExternalStore(subscribe, getShown);
}

/** The plugins' sections of the panel that have results for a tab. */
export function usePluginResponseSections(tabId: string | undefined): ResponsePanelSection[] {
  const sections = usePluginStore((store) => store.responsePanelSections);
  const [, setChanges] = useState(0);
  useEffect(() => {
    const listener = () => setChanges((count) => count + 1);
    const stops = sections.map((section) => ask(section, () => section.subscribe(listener)));
    return () => {
      for (const [index, section] of sections.entries()) ask(section, () => stops[index]?.());
    };
  }, [sections]);
  return tabId ? sections.filter((section) => ask(section, () => section.hasResults(tabId))) : [];
}

/** One that fails must not take the responses off the panel. */
const ask = <Answer>({ id }: ResponsePanelSection, question: () => Answer) =>
  askPlugin(`The response section "${id}"`, question);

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
