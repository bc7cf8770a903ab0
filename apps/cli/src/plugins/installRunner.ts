import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { digestOf, writeFilesAtomic } from '@pelmor/engine/node';
import { listReleaseAssets } from '@pelmor/engine/node/download';
import type { CommunityPlugin, CoreRunner } from './coreRunners';
import { downloadedRunnerPath } from './pluginFiles';
import { recordPluginVersion } from './pluginsState';
import { RUNNER_USER_AGENT } from './registryEntries';
import { forgetRunnerParts } from './runnerParts';

/** False when the release has no runner part. */
export function installCoreRunner(runner: CoreRunner, version: string): Promise<boolean> {
  return installRunner(runner.name, runner.repo, version, [runner.runnerAsset]);
}

export async function installCommunityRunner(plugin: CommunityPlugin): Promise<'installed' | 'no-runner'> {
  const assets = [`${plugin.id}-runner.js`, 'runner.js'];
  const installed = await installRunner(plugin.id, plugin.repo, plugin.version ?? '', assets);
  return installed ? 'installed' : 'no-runner';
}

async function installRunner(
  id: string,
  repo: string | undefined,
  version: string,
  assetNames: string[],
): Promise<boolean> {
  const assets = await listReleaseAssets({ id, repo, version }, RUNNER_USER_AGENT);
  const asset = assetNames.map((name) => assets.find((asset) => asset.name === name)).find(Boolean);
  if (!asset) return false;
  const content = await asset.download();
  // It names the plugin's blocks.
  const manifest = await assets.find(({ name }) => name === 'manifest.json')?.download();
  const path = downloadedRunnerPath(id);
  mkdirSync(dirname(path), { recursive: true });
  await writeFilesAtomic([
    { path, data: content },
    { path: join(dirname(path), 'manifest.json'), data: manifest ?? '{}' },
  ]);
  await recordPluginVersion(id, version, await digestOf(content));
  forgetRunnerParts();
  return true;
}
