import { knownRegistryEntries, type RegistryEntry } from './registryEntries';
import { baseRunnerId } from './runnerParts';

export interface CoreRunner {
  name: string;
  description?: string;
  repo?: string;
  runnerAsset: string;
  /** The latest published version. */
  version?: string;
}

export interface CommunityPlugin {
  id: string;
  name?: string;
  description?: string;
  author?: string;
  version?: string;
  repo?: string;
}

/** In the order they load in: what every request needs comes first. */
export function listCoreRunners(entries: RegistryEntry[] = knownRegistryEntries()): CoreRunner[] {
  return entries
    .filter((entry) => entry.type === 'core' && entry.hasRunner)
    .sort((left, right) => Number(right.id === baseRunnerId) - Number(left.id === baseRunnerId))
    .map(({ id, description, repo, runnerAsset, version }) => ({
      name: id,
      description,
      repo,
      runnerAsset: runnerAsset ?? `${id}-runner.js`,
      version,
    }));
}

export function findCoreRunner(id: string, entries?: RegistryEntry[]): CoreRunner | undefined {
  return listCoreRunners(entries).find((runner) => runner.name === id);
}

export function listCommunityPlugins(entries: RegistryEntry[] = knownRegistryEntries()): CommunityPlugin[] {
  return entries
    .filter((entry) => entry.type === 'community')
    .map(({ id, name, description, author, version, repo }) => ({
      id,
      name,
      description,
      author,
      version,
      repo,
    }));
}
