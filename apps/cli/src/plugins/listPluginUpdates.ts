import { listCommunityPlugins, listCoreRunners } from './coreRunners';
import { listInstalledPlugins } from './pluginsState';
import type { RegistryEntry } from './registryEntries';
import { installedRunnerVersion, isCorePluginEnabled, isNewerVersion } from './runnerParts';

export interface PluginUpdate {
  id: string;
  type: 'core' | 'community';
  installedVersion: string;
  latestVersion: string;
}

export async function listPluginUpdates(entries: RegistryEntry[]): Promise<PluginUpdate[]> {
  const community = new Map(listCommunityPlugins(entries).map((plugin) => [plugin.id, plugin.version]));
  const candidates = [
    ...listCoreRunners(entries)
      .filter((runner) => isCorePluginEnabled(runner.name))
      .map(({ name, version }) => ({ id: name, type: 'core' as const, latestVersion: version })),
    ...listInstalledPlugins()
      .filter((record) => community.has(record.name))
      .map(({ name }) => ({ id: name, type: 'community' as const, latestVersion: community.get(name) })),
  ];
  const updates: PluginUpdate[] = [];
  for (const { id, type, latestVersion } of candidates) {
    const installedVersion = await installedRunnerVersion(id);
    if (installedVersion && latestVersion && (await isNewerVersion(latestVersion, installedVersion))) {
      updates.push({ id, type, installedVersion, latestVersion });
    }
  }
  return updates;
}
