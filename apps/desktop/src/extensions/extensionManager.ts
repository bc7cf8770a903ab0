/*
 * Holds the list of core and community plugins in memory and carries out the user's changes to it.
 * `load` comes first, since it reads the community's records and the snapshot from which the core
 * records are built. A change to a community plugin is saved and put into the list at once. A
 * change to a core plugin only goes to disk here, and shows in the list after `syncCoreExtensions`
 * has rebuilt it. The rebuild waits in the same queue as the changes, so it doesn't read the files
 * while one of them is half done.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { BASE_PLUGIN_ID, type ExtensionManifest, type ExtensionRecord } from '@pelmor/contract';
import { queueForFile } from '@pelmor/engine/node';
import { appLogger } from '../log/appLogger';
import { shell } from '../shell';
import { changeJson, readJsonOrSetAside } from '../storage/jsonFile';
import { windowManager } from '../windows/windowManager';
import { forgetCommunityPlugin, readCommunityPlugins, saveCommunityPlugin } from './communityPlugins';
import {
  coreRegistrySnapshot,
  isShipped,
  isSnapshotId,
  loadCoreRegistrySnapshot,
  normalizeCoreRegistry,
  readCoreCache,
  saveCoreCacheEntry,
} from './corePlugins';
import { forgetRunnerPart } from './forgetRunnerPart';
import { finishInterruptedInstalls } from './install/replacePlugin';
import {
  communityFolder,
  coreFolder,
  migratePluginFolders,
  pluginsDir,
  readJsonIfValid,
} from './pluginFolders';
import { remoteCorePlugin, remoteOnlyCorePlugins, remoteRegistry } from './registry/remoteRegistry';
import { satisfiesVersionRange } from './versionRules';

const DISABLED = 'core-disabled.json';
const UNINSTALLED = 'core-uninstalled.json';

/**
 * Anything but a list counts as empty, so without a stored file no plugin is disabled or
 * uninstalled.
 */
const toSet = (stored: unknown) => new Set<string>(Array.isArray(stored) ? stored : []);
const readIds = async (file: string) => toSet(await readJsonOrSetAside(pluginsDir(file)));

const setListed = (file: string, id: string, isListed: boolean) =>
  changeJson(
    pluginsDir(file),
    (stored) => {
      const ids = toSet(stored);
      if (isListed) return [...ids.add(id)];
      return ids.delete(id) ? [...ids] : undefined;
    },
    2,
  );

function firstOfEachId(records: ExtensionRecord[]): ExtensionRecord[] {
  const seen = new Set<string>();
  // `add` returns the set, which is truthy, so the first record of an id passes and later ones are
  // dropped. Callers therefore put the list that should win first.
  return records.filter(({ id }) => !seen.has(id) && seen.add(id));
}

/** A downloaded plugin that the snapshot doesn't know must load without the registry too. */
async function readDownloadedRecord(id: string, repo: string): Promise<ExtensionRecord[]> {
  const manifest = await readJsonIfValid(join(coreFolder(id), 'manifest.json'));
  // The id, repo and type come after the spread, so the manifest can't change them. Spreading null
  // or undefined adds nothing, which leaves a record of just these three.
  return normalizeCoreRegistry([{ ...(manifest as object), id, repo, type: 'core' }]);
}

/**
 * Adds what the registry offers. With the application at 1.4.0, a community plugin at 1.0.0 and an
 * entry at 1.2.0, the record gets `latestVersion` 1.2.0; if that entry needs `>=2.0.0`, it gets
 * `incompatibleLatestVersion` 1.2.0 and the range instead. A core record is checked against its
 * own range and gets no `latestVersion` here.
 */
function withMarks(record: ExtensionRecord, entry?: ExtensionRecord): ExtensionRecord {
  const offered = record.type === 'core' ? record : entry?.version !== record.version && entry;
  if (!offered) return record;
  const { version, pelmorVersion } = offered;
  if (!satisfiesVersionRange(shell.app.version, pelmorVersion))
    return { ...record, incompatibleLatestVersion: version, requiredPelmorVersion: pelmorVersion };
  return offered === record ? record : { ...record, latestVersion: version };
}

/** The one list of plugins, for all windows: ours in the order of the snapshot, then the community's. */
class ExtensionManager {
  #list: ExtensionRecord[] = [];
  readonly #revisions = new Map<string, number>();

  get extensions(): ExtensionRecord[] {
    return this.#list;
  }

  #setList(list: ExtensionRecord[]): void {
    this.#list = list;
    // The windows are handed this same array, so a change has to build a new list and pass through
    // here; altering the list in place would bypass this step. A window without state yet is
    // passed over.
    for (const { state } of windowManager.getAllWindows()) if (state) state.extensions = list;
  }

  #replace(record: ExtensionRecord): void {
    this.#setList(this.#list.map((other) => (other.id === record.id ? record : other)));
  }

  find = (id: string): ExtensionRecord | undefined => this.#list.find((record) => record.id === id);

  /** Changes of the plugins' files run one after the other, and quitting waits for them: download before, not within. */
  change = <Result>(task: () => Promise<Result>): Promise<Result> => queueForFile(pluginsDir(), task);

  /** Never fails: a window without plugins is better than none. */
  async load(): Promise<void> {
    await migratePluginFolders().catch((failure) =>
      appLogger.error('plugin', 'The folder of the plugins could not be made', {}, failure),
    );
    // Awaited before the community's records are read, because reading them takes in files from
    // the plugins' folders.
    await finishInterruptedInstalls();
    // `isSnapshotId` below answers from the snapshot, so both reads have to end before the filter
    // runs.
    const [community] = await Promise.all([readCommunityPlugins(), loadCoreRegistrySnapshot()]);
    // Two plugins of one id would share their channels, settings and hooks.
    this.#setList(firstOfEachId(community.filter(({ id }) => !isSnapshotId(id))));
    await this.syncCoreExtensions();
  }

  /** Rebuilds the records of our own plugins from snapshot and registry, the bundles on disk and the user's choices. */
  syncCoreExtensions = (): Promise<void> =>
    this.change(async () => {
      const [disabled, uninstalled, cache] = await Promise.all([
        readIds(DISABLED),
        readIds(UNINSTALLED),
        readCoreCache(),
      ]);
      // The base plugin can't be switched off by an id written into one of the files either.
      for (const ids of [disabled, uninstalled]) ids.delete(BASE_PLUGIN_ID);
      const downloaded = await Promise.all(
        [...cache].flatMap(([id, { repo }]) => (isSnapshotId(id) ? [] : readDownloadedRecord(id, repo))),
      );
      const community = this.#list.filter(({ type }) => type !== 'core');
      // The order sets the precedence: the snapshot's record goes before a downloaded manifest,
      // and that before the registry. A listed community plugin of the same id keeps the core
      // record out.
      const core = firstOfEachId([...coreRegistrySnapshot, ...downloaded.flat(), ...remoteOnlyCorePlugins()])
        .filter(({ id }) => !community.some((other) => other.id === id))
        .map((record) => {
          const { id } = record;
          // `readCoreCache` has already dropped the entries that a shipped bundle beats, so what
          // is left wins here. With 1.2.0 shipped and 1.3.0 in the cache, the version is 1.3.0.
          // With neither, it is the registry's, and the plugin is listed as not available and not
          // enabled.
          const localVersion = cache.get(id)?.version ?? (isShipped(id) ? record.version : undefined);
          const isLocallyAvailable = localVersion !== undefined && !uninstalled.has(id);
          const version = localVersion ?? remoteCorePlugin(id)?.version ?? record.version;
          return { ...record, version, isLocallyAvailable, enabled: isLocallyAvailable && !disabled.has(id) };
        });
      this.#setList([...core, ...community]);
    });

  /** Takes up the manifest that a loaded bundle carries, until the next rebuild. */
  updateCoreExtensionMeta(id: string, manifest: ExtensionManifest): void {
    const record = this.find(id);
    if (record?.type === 'core')
      this.#replace({ ...record, ...manifest, id, type: 'core', enabled: record.enabled });
  }

  /** The list and what the registry offers besides, with the marks of its last good fetch. */
  getAllExtensions(): ExtensionRecord[] {
    // Reduced first, because a Map built from two entries of one id would keep the last one.
    const entries = new Map(firstOfEachId(remoteRegistry.community).map((entry) => [entry.id, entry]));
    // The installed record stands before the registry's entry of the same id and is the one shown;
    // the entry then only supplies its marks.
    return firstOfEachId([...this.#list, ...entries.values()]).map((record) => {
      const revision = this.#revisions.get(record.id);
      return withMarks(revision ? { ...record, revision } : record, entries.get(record.id));
    });
  }

  /** Has the windows load the plugin anew. */
  raiseRevision(id: string): void {
    // Counted apart from the list, so that a rebuild doesn't reset it. The first call gives 1.
    this.#revisions.set(id, (this.#revisions.get(id) ?? 0) + 1);
  }

  /**
   * Changes only the list in memory; `installed.json` isn't written here.
   */
  putCommunityRecord(record: ExtensionRecord): void {
    if (this.find(record.id)) this.#replace(record);
    else this.#setList([...this.#list, record]);
  }

  setExtensionEnabled = (id: string, enabled: boolean): Promise<void> =>
    this.change(async () => {
      // Looked up inside the queued task, so that an uninstall queued earlier is already taken
      // into account.
      const record = this.find(id);
      if (!record) throw new Error('extension not found');
      if (id === BASE_PLUGIN_ID && !enabled)
        throw new Error(`${record.name} can't be disabled: every request needs it.`);
      if (record.type === 'community') {
        // Saved first: if writing fails, the list still shows the old state, as the file does.
        await saveCommunityPlugin({ ...record, enabled });
        this.#replace({ ...record, enabled });
        return;
      }
      await setListed(DISABLED, id, !enabled);
      // Enabling takes back an uninstall too, since the rebuild never enables a plugin that is
      // marked as uninstalled.
      if (enabled) await setListed(UNINSTALLED, id, false);
    });

  /** One from the registry stays listed, to be installed again. */
  uninstallCommunityExtension = (id: string): Promise<void> =>
    this.change(async () => {
      const record = this.find(id);
      if (record?.type !== 'community') return;
      await forgetRunnerPart(id);
      if (record.repo) {
        // Without `installedPath`, the next start reads neither a bundle nor a manifest for this
        // record.
        const listed = { ...record, installedPath: undefined, enabled: false };
        await saveCommunityPlugin(listed);
        this.#replace(listed);
      } else {
        await forgetCommunityPlugin(id);
        this.#setList(this.#list.filter((other) => other !== record));
      }
      // Last, so that a failure here leaves stray files and not a record that claims a missing
      // folder. `force` lets a folder that doesn't exist pass.
      await rm(communityFolder(id), { recursive: true, force: true });
    });

  uninstallCoreExtension = (id: string): Promise<void> =>
    this.change(async () => {
      const folder = coreFolder(id);
      if (id === BASE_PLUGIN_ID)
        throw new Error(`${this.find(id)?.name} can't be uninstalled: every request needs it.`);
      await forgetRunnerPart(id);
      await setListed(UNINSTALLED, id, true);
      // The mark as disabled goes as well, so a later reinstall brings the plugin back enabled.
      await setListed(DISABLED, id, false);
      await saveCoreCacheEntry(id);
      await rm(folder, { recursive: true, force: true });
    });

  /** Downloads nothing: the plugin is back if a bundle of it is at hand. */
  reinstallCoreExtension = (id: string): Promise<void> =>
    this.change(async () => {
      // The uninstall deleted the cached download, so what can bring the plugin back straight away
      // is a shipped bundle.
      for (const file of [DISABLED, UNINSTALLED]) await setListed(file, id, false);
    });
}

export const extensionManager = new ExtensionManager();
