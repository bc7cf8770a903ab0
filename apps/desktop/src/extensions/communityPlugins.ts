import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ExtensionManifest, ExtensionRecord } from '@pelmor/contract';
import { isPlainName } from '@pelmor/engine';
import { writeFileAtomic } from '@pelmor/engine/node';
import { appLogger, messageOf } from '../log/appLogger';
import { changeJson, readJsonOrSetAside, setAside } from '../storage/jsonFile';
import { communityFolder, pluginsDir, readJsonIfValid } from './pluginFolders';

const installedFile = () => pluginsDir('community', 'installed.json');

/** The records of `installed.json`, each with what its manifest says now, and with its bundle ready to load. */
export async function readCommunityPlugins(): Promise<ExtensionRecord[]> {
  const stored = await readJsonOrSetAside(installedFile());
  if (stored !== undefined && !Array.isArray(stored)) await setAside(installedFile(), 'It holds no list.');
  const records: ExtensionRecord[] = Array.isArray(stored) ? stored : [];
  return Promise.all(
    records
      .filter((record) => isPlainName(record?.id))
      .map(async (listed) => {
        const record = { ...listed, type: 'community' as const };
        if (!record.installedPath) return record;
        // The stored path is stale once the user data folder was moved or its folders were renamed.
        const installedPath = communityFolder(record.id);
        await prepareBundle(installedPath).catch((failure) =>
          appLogger.warn('plugin', `The bundle of ${record.id} could not be prepared`, messageOf(failure)),
        );
        const manifest = await readJsonIfValid(join(installedPath, 'manifest.json'));
        return withManifest({ ...record, installedPath }, (manifest ?? {}) as ExtensionManifest);
      }),
  );
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

export function withManifest(record: ExtensionRecord, manifest: ExtensionManifest): ExtensionRecord {
  return {
    ...record,
    icon: textOf(manifest.icon) || record.icon,
    readme: textOf(manifest.readme) || record.readme || '',
    capabilities: manifest.capabilities ?? record.capabilities,
    features: manifest.features ?? record.features,
    dependencies: manifest.dependencies ?? record.dependencies,
    mainProcess: manifest.mainProcess ?? record.mainProcess,
    permissions: manifest.permissions ?? record.permissions ?? [],
  };
}

async function prepareBundle(folder: string): Promise<void> {
  const path = join(folder, 'main.js');
  const bundle = await readFile(path, 'utf8');
  if (bundle.includes('./__pelmor_shim_')) return;
  const { prepareExtensionMain } = await import('./prepareExtensionMain');
  const { main, extraFiles } = prepareExtensionMain(bundle);
  // The bundle last: once it names its shims, it is never prepared again.
  for (const [name, text] of Object.entries(extraFiles)) await writeFileAtomic(join(folder, name), text);
  if (main !== bundle) await writeFileAtomic(path, main);
}

/** Changes only that record, so that one added to the file by hand in the meantime stays. */
export async function saveCommunityPlugin(record: ExtensionRecord): Promise<void> {
  await changeJson(installedFile(), (stored) => {
    const records: ExtensionRecord[] = Array.isArray(stored) ? stored : [];
    const index = records.findIndex((other) => other?.id === record.id);
    return index < 0 ? [...records, record] : records.with(index, record);
  });
}

export async function forgetCommunityPlugin(id: string): Promise<void> {
  await changeJson(installedFile(), (stored) =>
    Array.isArray(stored) ? stored.filter((record) => record?.id !== id) : undefined,
  );
}

/** Where the page bundle of each folder would lie, whether or not it is listed or there. */
export async function listCommunityBundles(): Promise<string[]> {
  const entries = await readdir(pluginsDir('community'), { withFileTypes: true }).catch((failure) => {
    if (failure.code === 'ENOENT') return [];
    throw failure;
  });
  return entries
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => pluginsDir('community', name, 'main.js'));
}
