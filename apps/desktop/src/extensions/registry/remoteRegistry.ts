/*
 * Holds the last fetched registry in memory, as one list of core plugins and one of community
 * plugins, and answers lookups from there. A fetch replaces the lists and tells whether their
 * content changed. Counting new community plugins compares the list in memory with the ids stored
 * in the settings, so it finds nothing until a fetch has filled that list.
 */
import type { ExtensionRecord } from '@pelmor/contract';
import { readRegistryEntries } from '@pelmor/engine';
import { appLogger, messageOf } from '../../log/appLogger';
import { getUserSettings, updateUserSettings } from '../../settings/userSettings';
import { isSnapshotId, normalizeCoreRegistry } from '../corePlugins';
import { recordTexts } from '../recordTexts';
import { fetchPluginRegistry } from './fetchPluginRegistry';

/** What the last good fetch brought. Listings answer from here, so none of them waits for the network. */
export const remoteRegistry = { core: [] as ExtensionRecord[], community: [] as ExtensionRecord[] };

export const remoteCorePlugin = (id: string) => remoteRegistry.core.find((record) => record.id === id);

export const remoteOnlyCorePlugins = (): ExtensionRecord[] =>
  remoteRegistry.core
    .filter(({ id }) => !isSnapshotId(id))
    .map((record) => ({ author: 'Pelmor Team', ...record }));

/** Whether it brought anything new. A failure leaves everything as it was. */
export async function fetchRemoteRegistry(): Promise<boolean> {
  const document = await fetchPluginRegistry().catch((failure) => {
    appLogger.warn('plugin', `[CoreRegistry] Failed to fetch remote registry: ${messageOf(failure)}`);
    throw new Error(`The plugin registry could not be read: ${messageOf(failure)}`);
  });
  // Compared as text because each fetch builds new arrays, which would never be identical. The
  // same document fetched twice gives false, while a mere change of order counts as new.
  const before = JSON.stringify(remoteRegistry);
  if (Array.isArray(document)) {
    remoteRegistry.community = readRegistryEntries(document)
      .filter(({ type }) => type === 'community')
      .map((entry) => ({ ...recordTexts(entry), type: 'community', readme: '' }));
  }
  const core = normalizeCoreRegistry(document);
  // An empty result keeps the former core list. The community list has no such guard: an array
  // without community entries empties it.
  if (core.length > 0) {
    remoteRegistry.core = core;
    const added = remoteOnlyCorePlugins().length;
    appLogger.info('plugin', `[CoreRegistry] Fetched remote registry: ${core.length} plugins, ${added} new`);
  }
  return JSON.stringify(remoteRegistry) !== before;
}

/** Each is counted once; those of the very first fetch aren't news. */
export async function countNewCommunityPlugins(): Promise<number> {
  // Undefined means that no ids were ever stored. They are stored below all the same, but 0 is
  // returned. With `['a']` stored and a, b fetched, both are stored and the result is 1.
  const seen = getUserSettings().plugins?.seen_community;
  const known = new Set(seen);
  const added = remoteRegistry.community.map(({ id }) => id).filter((id) => !known.has(id));
  if (added.length > 0)
    await updateUserSettings({ plugins: { seen_community: [...known, ...added] } }).catch(() => {});
  return seen ? added.length : 0;
}
