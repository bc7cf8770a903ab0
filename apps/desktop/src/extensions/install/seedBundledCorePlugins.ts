/*
 * Brings the bundles shipped with the application into the cache of core plugins at the start. For
 * each shipped plugin, `seed` compares version and contents with the cache and calls
 * `replacePlugin` only when they differ. A newer download is left alone. All of it happens within
 * one `extensionManager.change`, which `replacePlugin` asks for.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { type ExtensionRecord, isSeededCopy } from '@pelmor/contract';
import { writeFileAtomic } from '@pelmor/engine/node';
import { appLogger } from '../../log/appLogger';
import { shell } from '../../shell';
import {
  type CacheEntry,
  coreRegistrySnapshot,
  isShipped,
  readCoreCacheManifest,
  seededIds,
  shippedCorePart,
} from '../corePlugins';
import { extensionManager } from '../extensionManager';
import { coreFolder, shippedBundlesDir } from '../pluginFolders';
import { isVersionGreater } from '../versionRules';
import { replacePlugin } from './replacePlugin';

const readIfThere = (path?: string) => (path ? readFile(path).catch(() => undefined) : undefined);

/**
 * Both sides must have a file with the same bytes, or both must lack it. A cached changelog that
 * is no longer shipped counts as a difference.
 */
async function holds(id: string, files: Record<string, Buffer | undefined>): Promise<boolean> {
  for (const [name, shipped] of Object.entries(files)) {
    const cached = await readIfThere(join(coreFolder(id), name));
    if (shipped && cached ? !shipped.equals(cached) : shipped !== cached) return false;
  }
  return true;
}

async function seed(record: ExtensionRecord, cached?: CacheEntry): Promise<void> {
  const {
    id,
    name,
    version,
    description,
    author,
    mainProcess,
    priority,
    capabilities,
    features,
    repo = '',
  } = record;
  const changelog = await readIfThere(shippedBundlesDir(`${id}-changelog.json`));
  // A download stays unless the shipped version is greater: 1.1.0 survives a shipped 1.0.0, but
  // not a shipped 1.2.0. It only gets the shipped changelog if its folder has none.
  if (cached?.file && !isSeededCopy(cached) && !isVersionGreater(version, cached.version)) {
    const notes = join(coreFolder(id), 'changelog.json');
    if (changelog && existsSync(coreFolder(id)) && !existsSync(notes))
      await writeFileAtomic(notes, changelog);
    return;
  }
  const corePart = shippedCorePart(id);
  const mainFile = `${version}-main${corePart ? extname(corePart) : '.cjs'}`;
  const file = `${version}.js`;
  // The page bundle is the one file that must exist; without it the seeding of this plugin fails.
  const files = {
    [file]: await readFile(shippedBundlesDir(`${id}.js`)),
    [mainFile]: await readIfThere(corePart),
    'changelog.json': changelog,
  };
  // The same version isn't enough, because a bundle can be rebuilt without a new number.
  if (cached?.file === file && (await holds(id, files))) return;
  const entry = { version, name, file, repo, manifestFile: 'manifest.json', ...(corePart && { mainFile }) };
  const manifest = { id, name, version, description, author, mainProcess, priority, capabilities, features };
  await replacePlugin(
    { coreId: id, entry },
    { ...files, 'manifest.json': JSON.stringify(manifest, null, 2) },
  );
  appLogger.info(
    'plugin',
    `[CoreExtensions] Seeded bundled plugin to cache: ${id} v${version}${corePart ? ' (+main)' : ''}`,
  );
}

/** Copies the shipped bundles into the cache, unless it holds them or newer downloads. Never fails. */
export async function seedBundledCorePlugins(): Promise<void> {
  // Run from its sources, the application takes its fresh build and would never read the copies.
  if (!shell.app.isPackaged) return;
  await extensionManager.change(async () => {
    const cache = await readCoreCacheManifest();
    for (const record of coreRegistrySnapshot.filter(({ id }) => isShipped(id))) {
      // One failure is logged and the next plugin still gets its turn. An id also counts as seeded
      // when nothing had to be copied.
      await seed(record, cache?.plugins[record.id]).then(
        () => seededIds.add(record.id),
        (failure) => appLogger.error('plugin', `[CoreExtensions] Failed to seed ${record.id}`, {}, failure),
      );
    }
  });
}
