// Our own plugins: the snapshot that lists them, and their bundles, shipped or in the cache.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { CoreCacheManifest, CoreUpdateInfo, ExtensionRecord } from '@pelmor/contract';
import { isPlainName, readRegistryEntries } from '@pelmor/engine';
import { appLogger } from '../log/appLogger';
import { shell } from '../shell';
import { pluginsDir, readJsonIfValid, shippedBundlesDir } from './pluginFolders';
import { isVersionGreater, satisfiesVersionRange } from './versionRules';

export function normalizeCoreRegistry(document: unknown): ExtensionRecord[] {
  return readRegistryEntries(document)
    .filter(({ type }) => type === 'core')
    .map(({ hasRunner: _, ...entry }) => ({
      name: entry.id,
      version: '0.0.0',
      readme: '',
      bundled: false,
      mainProcess: false,
      ...entry,
      enabled: false,
    }));
}

export async function readCoreRegistrySnapshot(): Promise<ExtensionRecord[]> {
  const { resources } = shell.app.paths;
  const inSources = join(resources, '../../plugins/plugin-registry/extensions.json');
  const path = [...(shell.app.isPackaged ? [] : [inSources]), join(resources, 'extensions.json')].find(
    existsSync,
  );
  if (!path) return [];
  appLogger.info('plugin', `[CoreRegistry] Loaded snapshot from: ${path}`);
  return normalizeCoreRegistry(await readJsonIfValid(path));
}

type CacheEntry = CoreCacheManifest['plugins'][string];

/** The entries of the cache whose page bundle is there. */
export async function readCoreCache(): Promise<Map<string, CacheEntry & { bundle: string }>> {
  const manifest = (await readJsonIfValid(pluginsDir('core', 'manifest.json'))) as
    | CoreCacheManifest
    | undefined;
  return new Map(
    Object.entries(manifest?.plugins ?? {})
      .filter(([id, entry]) => isPlainName(id) && isPlainName(entry?.version))
      .map(
        ([id, entry]) => [id, { ...entry, bundle: pluginsDir('core', id, `${entry.version}.js`) }] as const,
      )
      .filter(([, { bundle }]) => existsSync(bundle)),
  );
}

export const isShipped = (id: string): boolean => existsSync(shippedBundlesDir(`${id}.js`));

/** The paths of the shipped page bundles that this version of the application can run, by plugin id. */
export function getBundledPlugins(snapshot: ExtensionRecord[]): Record<string, string> {
  const { version } = shell.app;
  const usable = snapshot.filter(({ id, pelmorVersion }) => {
    if (satisfiesVersionRange(version, pelmorVersion)) return isShipped(id);
    appLogger.info(
      'plugin',
      `[CoreExtensions] Skipping bundled ${id}: requires ${pelmorVersion}, app is ${version}`,
    );
    return false;
  });
  return Object.fromEntries(usable.map(({ id }) => [id, shippedBundlesDir(`${id}.js`)]));
}

/** Where the application runs from its sources, a fresh build wins over the cache. */
export async function getCachedPlugins(): Promise<Record<string, string>> {
  const usable = [...(await readCoreCache())].filter(([id]) => shell.app.isPackaged || !isShipped(id));
  return Object.fromEntries(usable.map(([id, { bundle }]) => [id, bundle]));
}

/** Compares the cache with the versions that the snapshot lists. */
export async function listCoreUpdates(
  snapshot: ExtensionRecord[],
  onlyId?: string,
): Promise<CoreUpdateInfo[]> {
  const cache = await readCoreCache();
  return snapshot
    .filter(({ id, repo }) => repo && (!onlyId || id === onlyId))
    .map(({ id, version, pelmorVersion }) => {
      const currentVersion = cache.get(id)?.version ?? version;
      const compatible = satisfiesVersionRange(shell.app.version, pelmorVersion);
      return {
        pluginId: id,
        currentVersion,
        remoteVersion: version,
        pelmorVersion,
        hasUpdate: isVersionGreater(version, currentVersion),
        compatible,
        requiredAppVersion: compatible ? null : (pelmorVersion ?? null),
      };
    });
}
