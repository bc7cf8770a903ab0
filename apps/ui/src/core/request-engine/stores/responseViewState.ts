import type { StoreApi } from 'zustand';
import { readStoredJson, writeStored } from '../../storage';

interface ViewMaps {
  activeResponseNodeByTab: Record<string, string>;
  responsePanelScrollByTab: Record<string, number>;
  /** The section whose offsets are kept. */
  scrolledSectionByTab: Record<string, number>;
  /** Of the code editors in a response, by their scroll keys. */
  responseNodeScrollByTab: Record<string, Record<string, number>>;
  responseBodyHeightByTab: Record<string, number>;
}

/** How each tab's response was left. It outlives the page, which the responses don't. */
export interface ResponseViewState extends ViewMaps {
  setActiveResponseNodeForTab(tabId: string, node: string): void;
  getActiveResponseNodeForTab(tabId: string): string | null;
  /** Whether the kept offsets are this section's; those of another are dropped. */
  keepScrollOfSection(tabId: string, section: number): boolean;
  setResponsePanelScrollForTab(tabId: string, offset: number): void;
  getResponsePanelScrollForTab(tabId: string): number;
  setResponseNodeScrollForTab(tabId: string, scrollKey: string, offset: number): void;
  getResponseNodeScrollsForTab(tabId: string): Record<string, number>;
  setResponseBodyHeightForTab(tabId: string, height: number): void;
  getResponseBodyHeightForTab(tabId: string): number | null;
}

const STORAGE_KEY = 'response-store-v3';
/** Scrolling changes the state once a frame. */
const WRITE_DELAY_MS = 300;

const mapsOf = (state: Partial<ViewMaps> | null): ViewMaps => ({
  activeResponseNodeByTab: state?.activeResponseNodeByTab ?? {},
  responsePanelScrollByTab: state?.responsePanelScrollByTab ?? {},
  scrolledSectionByTab: state?.scrolledSectionByTab ?? {},
  responseNodeScrollByTab: state?.responseNodeScrollByTab ?? {},
  responseBodyHeightByTab: state?.responseBodyHeightByTab ?? {},
});

export function createViewState(
  set: (changed: Partial<ViewMaps>) => void,
  get: () => ViewMaps,
): ResponseViewState {
  const setter =
    <Name extends keyof ViewMaps>(name: Name) =>
    (tabId: string, value: ViewMaps[Name][string]) => {
      if (get()[name][tabId] !== value) set({ [name]: { ...get()[name], [tabId]: value } });
    };
  const nodeScrolls = (tabId: string) => get().responseNodeScrollByTab[tabId] ?? {};
  return {
    ...mapsOf(readStoredJson(STORAGE_KEY) as Partial<ViewMaps> | null),
    setActiveResponseNodeForTab: setter('activeResponseNodeByTab'),
    getActiveResponseNodeForTab: (tabId) => get().activeResponseNodeByTab[tabId] ?? null,
    keepScrollOfSection(tabId, section) {
      const before = get().scrolledSectionByTab[tabId];
      setter('scrolledSectionByTab')(tabId, section);
      if (before === undefined || before === section) return true;
      setter('responsePanelScrollByTab')(tabId, 0);
      setter('responseNodeScrollByTab')(tabId, {});
      return false;
    },
    setResponsePanelScrollForTab: setter('responsePanelScrollByTab'),
    getResponsePanelScrollForTab: (tabId) => get().responsePanelScrollByTab[tabId] ?? 0,
    setResponseNodeScrollForTab: (tabId, scrollKey, offset) =>
      setter('responseNodeScrollByTab')(tabId, { ...nodeScrolls(tabId), [scrollKey]: offset }),
    getResponseNodeScrollsForTab: nodeScrolls,
    setResponseBodyHeightForTab: setter('responseBodyHeightByTab'),
    getResponseBodyHeightForTab: (tabId) => get().responseBodyHeightByTab[tabId] ?? null,
  };
}

export function keepViewState(store: Pick<StoreApi<ViewMaps>, 'getState' | 'subscribe'>): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  store.subscribe((state, before) => {
    const names = Object.keys(mapsOf(state)) as (keyof ViewMaps)[];
    if (names.every((name) => state[name] === before[name])) return;
    clearTimeout(timer);
    timer = setTimeout(
      () => writeStored(STORAGE_KEY, JSON.stringify(mapsOf(store.getState()))),
      WRITE_DELAY_MS,
    );
  });
}
