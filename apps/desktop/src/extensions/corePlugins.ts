// Our own plugins: the snapshot that lists them, and their bundles, shipped or in the cache.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type CoreCacheManifest, type ExtensionRecord, isSeededCopy } from '@pelmor/contract';
import { isPlainName, isRecord, readRegistryEntries } from '@pelmor/engine';
import { appLogger } from '../log/appLogger';
import { shell } from '../shell';
import { changeJson } from '../storage/jsonFile';
import { pluginsDir, readJsonIfValid, shippedBundlesDir, shippedCorePartsDir } from './pluginFolders';
import { recordTexts } from './recordTexts';
import { isVersionGreater, satisfiesVersionRange } from './versionRules';

export type CacheEntry = CoreCacheManifest['plugins'][string];

/** The core plugins that this build knows. Read once, before the first window. */
export const coreRegistrySnapshot: ExtensionRecord[] = [];

const snapshotRecord = (id: string) => coreRegistrySnapshot.find((record) => record.id === id);
export const isSnapshotId = (id: string): boolean => snapshotRecord(id) !== undefined;

export function normalizeCoreRegistry(document: unknown): ExtensionRecord[] {
  return readRegistryEntries(document)
    .filter(({ type }) => type === 'core')
    .map(({ priority, readme, capabilities, features, bundled = false, mainProcess = false, ...entry }) => ({
      ...recordTexts(entry),
      type: 'core',
      enabled: false,
      readme: typeof readme === 'string' ? readme : '',
      priority,
      capabilities,
      features,
      bundled,
      mainProcess,
    }));
}

export async function loadCoreRegistrySnapshot(): Promise<void> {
  const { resources } = shell.app.paths;
  const inSources = join(resources, '../../plugins/plugin-registry/extensions.json');
  const path = [...(shell.app.isPackaged ? [] : [inSources]), join(resources, 'extensions.json')].find(
    existsSync,
  );
  if (!path) return;
  appLogger.info('plugin', `[CoreRegistry] Loaded snapshot from: ${path}`);
  coreRegistrySnapshot.push(...normalizeCoreRegistry(await readJsonIfValid(path)));
}

const cacheManifestFile = () => pluginsDir('core', 'manifest.json');

export async function readCoreCacheManifest(): Promise<CoreCacheManifest | null> {
  const stored = await readJsonIfValid(cacheManifestFile());
  return isRecord(stored) && isRecord(stored.plugins) ? (stored as unknown as CoreCacheManifest) : null;
}

/** Without an entry, the plugin leaves the manifest. */
export async function saveCoreCacheEntry(id: string, entry?: CacheEntry): Promise<void> {
  const change = (stored: unknown) => {
    const plugins = isRecord(stored) && isRecord(stored.plugins) ? stored.plugins : {};
    if (!entry && !(id in plugins)) return undefined;
    return { updatedAt: new Date().toISOString(), plugins: { ...plugins, [id]: entry } };
  };
  await changeJson(cacheManifestFile(), change, 2);
}

export const isShipped = (id: string): boolean => existsSync(shippedBundlesDir(`${id}.js`));

export const shippedCorePart = (id: string): string | undefined =>
  [`${id}-main.cjs`, `${id}-main.js`].map((name) => shippedCorePartsDir(name)).find(existsSync);

/** The plugins whose cached files were compared with the shipped ones in this run. Others may be an older build's. */
export const seededIds = new Set<string>();

function winsOverShipped(id: string, entry: CacheEntry): boolean {
  if (seededIds.has(id)) return true;
  if (isSeededCopy(entry)) return false;
  const shipped = isShipped(id) ? snapshotRecord(id)?.version : undefined;
  if (!shipped) return true;
  // Where the application runs from its sources, a fresh build wins over a download of its version.
  return shell.app.isPackaged
    ? !isVersionGreater(shipped, entry.version)
    : isVersionGreater(entry.version, shipped);
}

/** The entries of the cache that run: their page bundle is there, and no shipped one goes before it. */
export async function readCoreCache(): Promise<Map<string, CacheEntry & { bundle: string }>> {
  return new Map(
    Object.entries((await readCoreCacheManifest())?.plugins ?? {})
      .filter(([id, entry]) => isPlainName(id) && isPlainName(entry?.version) && winsOverShipped(id, entry))
      .map(
        ([id, entry]) => [id, { ...entry, bundle: pluginsDir('core', id, `${entry.version}.js`) }] as const,
      )
      .filter(([, { bundle }]) => existsSync(bundle)),
  );
}

/** The paths of the shipped page bundles that this version of the application can run, by plugin id. */
export function getBundledPlugins(): Record<string, string> {
  const { version } = shell.app;
  const usable = coreRegistrySnapshot.filter(({ id, pelmorVersion }) => {
    if (satisfiesVersionRange(version, pelmorVersion)) return isShipped(id);
    appLogger.info(
      'plugin',
      `[CoreExtensions] Skipping bundled ${id}: requires ${pelmorVersion}, app is ${version}`,
    );
    return false;
  });
  return Object.fromEntries(usable.map(({ id }) => [id, shippedBundlesDir(`${id}.js`)]));
}

export const getCachedPlugins = async (): Promise<Record<string, string>> =>
  Object.fromEntries([...(await readCoreCache())].map(([id, { bundle }]) => [id, bundle]));
