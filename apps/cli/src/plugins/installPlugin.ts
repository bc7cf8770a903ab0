import { findCoreRunner, listCommunityPlugins } from './coreRunners';
import { howToInstall } from './howToInstall';
import { installCommunityRunner, installCoreRunner } from './installRunner';
import type { PluginUpdate } from './listPluginUpdates';
import { setPluginEnabled } from './pluginsState';
import { fetchRegistryEntries } from './registryEntries';
import { isRunnerPresent } from './runnerParts';

/** Gets a plugin's runner part, unless it is there and no version is asked for, and switches it on. */
export async function installPlugin(id: string, version?: string): Promise<void> {
  const entries = await fetchRegistryEntries();
  const core = findCoreRunner(id, entries);
  const community = listCommunityPlugins(entries).find((plugin) => plugin.id === id);
  const wanted = version ?? core?.version ?? community?.version;
  if (!core && !community) throw new Error(`Unknown plugin "${id}" — not in the plugin registry.`);
  if (!wanted) throw new Error(`The plugin registry names no version of "${id}". Add one: ${id}@1.0.0`);

  if (version || !(await isRunnerPresent(id))) {
    if (core && !(await installCoreRunner(core, wanted)))
      throw new Error(`No "${core.runnerAsset}" asset in release v${wanted} of ${core.repo}.`);
    if (
      !core &&
      community &&
      (await installCommunityRunner({ ...community, version: wanted })) === 'no-runner'
    )
      throw new Error(`No runner.js in release v${wanted} of ${community.repo}.`);
  }
  await setPluginEnabled(id, true);
}

export async function updatePlugin({ id, type, latestVersion }: PluginUpdate): Promise<void> {
  const entries = await fetchRegistryEntries();
  const core = type === 'core' && findCoreRunner(id, entries);
  const community = listCommunityPlugins(entries).find((plugin) => plugin.id === id);
  if (core) {
    if (!(await installCoreRunner(core, latestVersion)))
      throw new Error(`No "${core.runnerAsset}" asset in release v${latestVersion}`);
  } else if (!community) throw new Error(`plugin no longer in ${type} registry`);
  else if ((await installCommunityRunner(community)) === 'no-runner')
    throw new Error(`No runner.js in release v${latestVersion}`);
}

export async function enablePlugin(id: string): Promise<void> {
  if (!(await isRunnerPresent(id))) {
    throw new Error(`Plugin "${id}" is not installed.\n  ${howToInstall(id)}`);
  }
  await setPluginEnabled(id, true);
}
