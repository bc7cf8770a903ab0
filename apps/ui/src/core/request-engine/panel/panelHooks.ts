import type { PanelTab } from '@pelmor/contract';
import type { ResponsePanelSection } from '@pelmor/sdk/ui';
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { askPlugin } from '../../../plugins/askPlugin';
import { usePluginStore } from '../../../plugins/usePluginStore';
import { bridge } from '../../bridge';
import { hasAnyResponse, useResponseStore } from '../stores/responseStore';
import { runOf, useRunStore, WAITING_SHOWN_AFTER_MS } from '../stores/useRunStore';

/** Every new response draws all cards and opens its own, which would take most of the time of a long run. */
const DRAWN_EVERY_MS = 400;

/** What the panel shows of a tab. It changes with `draw` only, or any other render would clear the old response early. */
function followResponses(tabId: string) {
  const read = () => {
    const { responses, loadingTabs } = useResponseStore.getState();
    return { responses: responses[tabId], isLoading: loadingTabs.includes(tabId) };
  };
  let shown = read();
  const update = () => {
    const latest = read();
    if (latest.responses !== shown.responses || latest.isLoading !== shown.isLoading) shown = latest;
  };
  const subscribe = (listener: () => void) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let drawnAt = Number.NEGATIVE_INFINITY;
    const draw = () => {
      drawnAt = performance.now();
      update();
      listener();
    };
    const follow = () => {
      clearTimeout(timer);
      const nextDraw = runOf(tabId) ? drawnAt + DRAWN_EVERY_MS - performance.now() : 0;
      const delay = read().isLoading ? WAITING_SHOWN_AFTER_MS : nextDraw;
      if (delay > 0) timer = setTimeout(draw, delay);
      else draw();
    };
    const stops = [
      useResponseStore.subscribe(
        ({ responses, loadingTabs }, before) =>
          (responses[tabId] !== before.responses[tabId] ||
            loadingTabs.includes(tabId) !== before.loadingTabs.includes(tabId)) &&
          follow(),
      ),
      useRunStore.subscribe((runs, before) => runs[tabId]?.run !== before[tabId]?.run && follow()),
    ];
    update();
    return () => {
      clearTimeout(timer);
      for (const stop of stops) stop();
    };
  };
  return { subscribe, getShown: () => shown };
}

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
