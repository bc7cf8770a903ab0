/*
 * Finds the plugin code that draws a history entry or turns it into a curl command or a document.
 * A lookup tries several plugins in turn, and curl has a built-in builder as the last resort,
 * whereas a document may come out empty.
 */
import type { HistoryEntry } from '@pelmor/contract';
import type { HistoryBuilders } from '@pelmor/sdk/ui';
import { historyAdapterRegistry, historyBuilders } from '../../../plugins/historyRegistries';
import { buildDefaultCurl } from './buildDefaultCurl';

const REST_PLUGIN = 'pelmor-rest-api';

/**
 * Tries the entry's plugin, then its source, then the REST plugin. The search goes by `kind`: a
 * plugin that has a renderer but no `buildCurl` is passed over for curl alone.
 */
const builderFor = <Kind extends keyof HistoryBuilders>({ pluginId, source }: HistoryEntry, kind: Kind) =>
  [pluginId, source, REST_PLUGIN].map((id) => historyBuilders.get(id ?? '')?.[kind]).find(Boolean);

export const getHistoryRenderer = (entry: HistoryEntry) => builderFor(entry, 'renderer');

export const buildCurlForEntry = (entry: HistoryEntry, project: string | null): string =>
  (builderFor(entry, 'buildCurl') ?? buildDefaultCurl)(entry, project);

/** Empty when no plugin makes a document of the entry. */
export async function buildPelmFileForEntry(entry: HistoryEntry): Promise<string> {
  // The plugin's adapter comes first. The editor's schema is imported just when the adapter yields
  // nothing.
  const exported = await historyAdapterRegistry.get(entry.pluginId ?? '')?.exportToPelm?.(entry);
  if (exported) return exported;
  const { getExtensionsAndSchema } = await import('../../editors/pelmor/usePelmorExtensionsAndSchema');
  return (await builderFor(entry, 'buildPelmFile')?.(entry, getExtensionsAndSchema().memoizedSchema)) || '';
}
