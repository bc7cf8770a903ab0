import type { BlockNode } from '@pelmor/contract';
import { create } from 'zustand';
import { dropBodiesOf } from './responseBodies';
import { createViewState, keepViewState, type ResponseViewState } from './responseViewState';

export interface SectionMeta {
  sectionLabel?: string;
  sectionColorIndex?: number;
  /** Of a section that a linked file brings, whose number may name another request when it is sent again. */
  separatorUid?: unknown;
}

export interface SectionResponse extends SectionMeta {
  /** Null where the request failed. */
  responseDoc: BlockNode | null;
  responseMarkdown: string | null;
  error: string | null;
  timestamp?: number;
}

/** By section index. The sections that a linked file brings into section 2 are 2.001, 2.002 and so on. */
export type TabResponses = Record<number, SectionResponse>;

interface ResponseStore extends ResponseViewState {
  responses: Record<string, TabResponses>;
  activeTabId: string | null;
  currentRequestTabId: string | null;
  currentRequestSectionIndex: number | null;
  /** The tabs that wait for the first response of a run. */
  loadingTabs: string[];
  /** Whether any tab does. */
  isLoading: boolean;

  setResponse(tabId: string, responseDoc: BlockNode, markdown: string | null, meta?: SectionMeta): void;
  /** Stores a response without ending a wait. */
  hydrateResponse(tabId: string, responseDoc: BlockNode, markdown: string | null): void;
  /** A tab that starts to wait loses its responses. */
  setLoading(isLoading: boolean, tabId?: string | null): void;
  /** At `sectionIndex`, or else at the current request's section. */
  setError(tabId: string | null, error: string, meta?: SectionMeta & { sectionIndex?: number }): void;
  setCurrentRequestTabId(tabId: string | null): void;
  setCurrentRequestSectionIndex(index: number | null): void;
  setActiveTabId(tabId: string): void;
  /** A section that `numbers` lacks is gone, and so is its response. */
  renumberResponses(tabId: string, numbers: ReadonlyMap<number, number>): void;
  clearResponse(tabId: string): void;
  clearAllResponses(): void;
  getResponsesForTab(tabId: string): { sectionIndex: number; response: SectionResponse }[];
  /** That of the last section. */
  getResponse(tabId: string): SectionResponse | null;
  getCurrentResponse(): SectionResponse | null;
}

export const sortedResponses = (responses: TabResponses = {}) =>
  Object.entries(responses)
    .map(([index, response]) => ({ sectionIndex: Number(index), response }))
    .sort((one, other) => one.sectionIndex - other.sectionIndex);

export const hasAnyResponse = (responses: TabResponses = {}): boolean =>
  Object.values(responses).some(({ responseDoc, error }) => responseDoc || error);

/** An index after the document's own sections have moved; nothing when its section is gone. */
export function renumbered(index: number, numbers: ReadonlyMap<number, number>): number | undefined {
  const moved = numbers.get(Math.floor(index));
  return moved === undefined ? undefined : Number((moved + (index % 1)).toFixed(3));
}

export function sectionIndexOf(responseDoc: BlockNode): number {
  const inner = responseDoc.content?.filter(({ type }) => type === 'response-doc') ?? [];
  const indexes = [responseDoc, ...inner].map(({ attrs }) => attrs?.sectionIndex);
  return indexes.find((index) => typeof index === 'number') ?? 0;
}

/** Stands for a wait that a plugin began without naming a tab. */
const NO_TAB = '';

const waiting = (loadingTabs: string[]) => ({
  loadingTabs,
  isLoading: loadingTabs.length > 0,
  currentRequestTabId: loadingTabs.at(-1) || null,
});

/** The last responses of every tab, by section. */
export const useResponseStore = create<ResponseStore>()((set, get) => {
  const withTab = (tabId: string, ofTab: TabResponses) => ({
    responses: { ...get().responses, [tabId]: ofTab },
  });
  const withEntry = (tabId: string, index: number, entry: SectionResponse) =>
    withTab(tabId, { ...get().responses[tabId], [index]: entry });
  const withDocument = (
    tabId: string,
    responseDoc: BlockNode,
    responseMarkdown: string | null,
    meta?: SectionMeta,
  ) =>
    withEntry(tabId, sectionIndexOf(responseDoc), {
      ...meta,
      responseDoc,
      responseMarkdown,
      error: null,
      timestamp: Date.now(),
    });
  const waitEnded = (tabId?: string | null) => {
    const ended = [tabId ?? get().currentRequestTabId, NO_TAB];
    return {
      ...waiting(get().loadingTabs.filter((id) => !ended.includes(id))),
      currentRequestSectionIndex: null,
    };
  };

  return {
    ...createViewState(set, get),
    ...waiting([]),
    responses: {},
    activeTabId: null,
    currentRequestSectionIndex: null,

    setResponse: (tabId, ...response) => set({ ...withDocument(tabId, ...response), ...waitEnded(tabId) }),
    hydrateResponse: (tabId, ...response) => set(withDocument(tabId, ...response)),
    setLoading(isLoading, tabId) {
      if (!isLoading) return set(waitEnded(tabId));
      if (tabId) dropBodiesOf(tabId);
      const others = get().loadingTabs.filter((id) => id !== tabId);
      set({ ...waiting([...others, tabId ?? NO_TAB]), ...(tabId && withTab(tabId, {})) });
    },
    setError(tabId, error, { sectionIndex, ...meta } = {}) {
      if (!tabId) return set(waitEnded());
      const index = sectionIndex ?? get().currentRequestSectionIndex ?? 0;
      const entry = get().responses[tabId]?.[index] ?? { responseDoc: null, responseMarkdown: null };
      set({ ...withEntry(tabId, index, { ...entry, ...meta, error }), ...waitEnded(tabId) });
    },
    setCurrentRequestTabId: (currentRequestTabId) => set({ currentRequestTabId }),
    setCurrentRequestSectionIndex: (currentRequestSectionIndex) => set({ currentRequestSectionIndex }),
    setActiveTabId: (activeTabId) => set({ activeTabId }),
    renumberResponses(tabId, numbers) {
      const entries = get().getResponsesForTab(tabId);
      const moved = entries.flatMap(({ sectionIndex, response }) => {
        const index = renumbered(sectionIndex, numbers);
        return index === undefined ? [] : [[index, response]];
      });
      if (entries.length > 0) set(withTab(tabId, Object.fromEntries(moved)));
    },
    clearResponse(tabId) {
      dropBodiesOf(tabId);
      const { [tabId]: _cleared, ...responses } = get().responses;
      set({ responses });
    },
    clearAllResponses() {
      for (const tabId of Object.keys(get().responses)) dropBodiesOf(tabId);
      set({ responses: {}, ...waiting([]), currentRequestSectionIndex: null });
    },
    getResponsesForTab: (tabId) => sortedResponses(get().responses[tabId]),
    getResponse: (tabId) => get().getResponsesForTab(tabId).at(-1)?.response ?? null,
    getCurrentResponse: () => get().getResponse(get().activeTabId ?? NO_TAB),
  };
});

keepViewState(useResponseStore);
