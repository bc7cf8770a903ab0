import { mkdir } from 'node:fs/promises';
import { type RegistryEntry, serverAddresses } from '@pelmor/contract';
import { isRecord, readRegistryEntries } from '@pelmor/engine';
import { writeFileAtomic } from '@pelmor/engine/node';
import snapshot from '../../../../plugins/plugin-registry/extensions.json';
import { readJsonFile, runnerFolder } from './pluginFiles';
import { windowPlugins } from './windowPlugins';

export type { RegistryEntry };

export const RUNNER_USER_AGENT = 'pelmor-runner';

const cacheMilliseconds = 24 * 60 * 60 * 1000;
const cachePath = () => runnerFolder('registry-cache.json');

let fetched: Promise<RegistryEntry[]> | undefined;

/** What is known without asking anyone: the shipped registry, the window's plugins, and what an earlier fetch added. */
export function knownRegistryEntries(): RegistryEntry[] {
  return withShipped(readCache()?.entries ?? []);
}

/** The registry as published, at most a day old; without a connection, the newest that is known. */
export function fetchRegistryEntries(): Promise<RegistryEntry[]> {
  fetched ??= readFreshRegistry().catch((error) => {
    // A damaged file may be mended while an agent's session goes on.
    fetched = undefined;
    throw error;
  });
  return fetched;
}

async function readFreshRegistry(): Promise<RegistryEntry[]> {
  const cache = readCache();
  const registryAddress = serverAddresses().registry;
  const age = Date.now() - (cache?.fetchedAt ?? 0);
  if (!registryAddress || (cache && age >= 0 && age < cacheMilliseconds)) return knownRegistryEntries();
  try {
    const { fetchHttps } = await import('@pelmor/engine/node/download');
    const headers = { 'User-Agent': RUNNER_USER_AGENT, Accept: 'application/vnd.github.v3+json' };
    const text = await fetchHttps(registryAddress, { headers });
    const entries = readRegistryEntries(JSON.parse(text.toString()));
    const content = JSON.stringify({ fetchedAt: Date.now(), entries }, null, 2);
    // A community plugin is loaded only when this file lists it.
    await mkdir(runnerFolder(), { recursive: true })
      .then(() => writeFileAtomic(cachePath(), content))
      .catch(() => {});
    return withShipped(entries);
  } catch {
    return knownRegistryEntries();
  }
}

function readCache(): { fetchedAt: number; entries: RegistryEntry[] } | undefined {
  const cache = readJsonFile(cachePath());
  if (!isRecord(cache) || typeof cache.fetchedAt !== 'number') return undefined;
  return { fetchedAt: cache.fetchedAt, entries: readRegistryEntries(cache.entries) };
}

function withShipped(entries: RegistryEntry[]): RegistryEntry[] {
  const local = [...windowPlugins(), ...readRegistryEntries(snapshot)];
  const byId = new Map<string, RegistryEntry>(local.map((entry) => [entry.id, entry]));
  for (const entry of entries) {
    const shipped = byId.get(entry.id);
    // What we ship stays ours, whatever a registry says about its kind.
    const kept = shipped && { type: shipped.type, hasRunner: shipped.hasRunner || entry.hasRunner };
    byId.set(entry.id, { ...shipped, ...entry, ...kept });
  }
  return [...byId.values()];
}
