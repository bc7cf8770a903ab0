import type { TabContent } from '@pelmor/contract';

export const MAX_KEPT_DOCUMENTS = 8;

/** The contents of documents whose editors stay mounted; the one shown last comes last. */
export type KeptDocuments = readonly TabContent[];

const isSame = (one: TabContent, other: TabContent): boolean =>
  one.title === other.title && one.source === other.source && one.content === other.content;

/** Takes in the content shown now, drops what was closed and, beyond the limit, what was shown longest ago. */
export function keepDocuments(
  kept: KeptDocuments,
  shown: TabContent | null | undefined,
  openTabIds: readonly string[],
): KeptDocuments {
  const open = kept.filter(({ tabId }) => openTabIds.includes(tabId));
  const unchanged = open.length === kept.length ? kept : open;
  if (shown?.type !== 'document' || !openTabIds.includes(shown.tabId)) return unchanged;
  const last = unchanged.at(-1);
  if (last?.tabId === shown.tabId && isSame(last, shown)) return unchanged;
  const earlier = open.find(({ tabId }) => tabId === shown.tabId);
  const current = earlier && isSame(earlier, shown) ? earlier : shown;
  return [...open.filter((document) => document !== earlier), current].slice(-MAX_KEPT_DOCUMENTS);
}
