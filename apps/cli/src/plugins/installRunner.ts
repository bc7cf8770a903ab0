import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { isPlainName } from '@pelmor/engine';
import { writeFileAtomic } from '@pelmor/engine/node';
import type { CommunityPlugin, CoreRunner } from './coreRunners';
import { fetchHttps } from './fetchHttps';
import { downloadedRunnerPath, isRecord } from './pluginFiles';
import { recordPluginVersion } from './pluginsState';
import { digestOf, forgetRunnerParts } from './runnerParts';
import { releaseServer } from './serverAddresses';

interface ReleaseAsset {
  name: string;
  address: string;
  digest: string | undefined;
}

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
  repository: string | undefined,
  version: string,
  assetNames: string[],
): Promise<boolean> {
  if (!isPlainName(id)) throw new Error(`"${id}" is no name of a plugin`);
  if (!isPlainName(version)) throw new Error(`"${version}" is no version of a plugin`);
  const owned = repository?.replace(/^https:\/\/github\.com\/|\/$/g, '').split('/') ?? [];
  if (owned.length !== 2 || !owned.every(isPlainName)) {
    throw new Error(`The plugin registry names no repository to download "${id}" from`);
  }
  const assets = await listReleaseAssets(owned.join('/'), version);
  const asset = assetNames.map((name) => assets.find((asset) => asset.name === name)).find(Boolean);
  if (!asset) return false;
  const content = await fetchHttps(asset.address);
  const digest = await digestOf(content);
  if (asset.digest !== `sha256:${digest}`) {
    const reason = asset.digest
      ? "doesn't match the digest of its release"
      : 'has no digest to check it against';
    throw new Error(`${asset.name} v${version} ${reason}, so it wasn't installed`);
  }
  const path = downloadedRunnerPath(id);
  mkdirSync(dirname(path), { recursive: true });
  await writeFileAtomic(path, content);
  await recordPluginVersion(id, version, digest);
  forgetRunnerParts();
  return true;
}

async function listReleaseAssets(repository: string, version: string): Promise<ReleaseAsset[]> {
  const address = `${releaseServer}/repos/${repository}/releases/tags/v${version}`;
  const text = await fetchHttps(address, { Accept: 'application/vnd.github+json' });
  let release: unknown;
  try {
    release = JSON.parse(text.toString());
  } catch {
    throw new Error('Invalid JSON from GitHub API');
  }
  const assets = isRecord(release) && Array.isArray(release.assets) ? release.assets : [];
  return assets.filter(isRecord).map((asset) => ({
    name: String(asset.name),
    address: String(asset.browser_download_url),
    digest: typeof asset.digest === 'string' ? asset.digest : undefined,
  }));
}
