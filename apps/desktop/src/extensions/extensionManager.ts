import { BASE_PLUGIN_ID, type ExtensionManifest, type ExtensionRecord } from '@pelmor/contract';
import { appLogger } from '../log/appLogger';
import { shell } from '../shell';
import { changeJson, readJsonOrSetAside } from '../storage/jsonFile';
import { windowManager } from '../windows/windowManager';
import { readCommunityPlugins, saveCommunityPlugin } from './communityPlugins';
import { isShipped, readCoreCache, readCoreRegistrySnapshot } from './corePlugins';
import { migratePluginFolders, pluginsDir } from './pluginFolders';
import { satisfiesVersionRange } from './versionRules';

const DISABLED = 'core-disabled.json';
const UNINSTALLED = 'core-uninstalled.json';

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

/** The one list of plugins, for all windows: ours in the order of the snapshot, then the community's. */
class ExtensionManager {
  coreRegistrySnapshot: ExtensionRecord[] = [];
  #list: ExtensionRecord[] = [];

  get extensions(): ExtensionRecord[] {
    return this.#list;
  }

  #setList(list: ExtensionRecord[]): void {
    this.#list = list;
    for (const { state } of windowManager.getAllWindows()) if (state) state.extensions = list;
  }

  #replace(record: ExtensionRecord): void {
    this.#setList(this.#list.map((other) => (other.id === record.id ? record : other)));
  }

  find = (id: string): ExtensionRecord | undefined => this.#list.find((record) => record.id === id);

  /** Never fails: a window without plugins is better than none. */
  async load(): Promise<void> {
    await migratePluginFolders().catch((failure) =>
      appLogger.error('plugin', 'The folder of the plugins could not be made', {}, failure),
    );
    const [snapshot, community] = await Promise.all([readCoreRegistrySnapshot(), readCommunityPlugins()]);
    this.coreRegistrySnapshot = snapshot;
    const ids = [...snapshot, ...community].map(({ id }) => id);
    // Two plugins of one id would share their channels, settings and hooks.
    this.#setList(community.filter(({ id }, index) => ids.indexOf(id) === snapshot.length + index));
    await this.syncCoreExtensions();
  }

  /** Rebuilds the records of our own plugins from the snapshot, the bundles on disk and the user's choices. */
  async syncCoreExtensions(): Promise<void> {
    const [disabled, uninstalled, cache] = await Promise.all([
      readIds(DISABLED),
      readIds(UNINSTALLED),
      readCoreCache(),
    ]);
    for (const ids of [disabled, uninstalled]) ids.delete(BASE_PLUGIN_ID);
    const core = this.coreRegistrySnapshot.map((record) => {
      const { id } = record;
      const isLocallyAvailable = (isShipped(id) || cache.has(id)) && !uninstalled.has(id);
      const version = cache.get(id)?.version ?? record.version;
      return { ...record, version, isLocallyAvailable, enabled: isLocallyAvailable && !disabled.has(id) };
    });
    this.#setList([...core, ...this.#list.filter(({ type }) => type !== 'core')]);
  }

  /** Takes up the manifest that a loaded bundle carries, until the next rebuild. */
  updateCoreExtensionMeta(id: string, manifest: ExtensionManifest): void {
    const record = this.find(id);
    if (record?.type === 'core')
      this.#replace({ ...record, ...manifest, id, type: 'core', enabled: record.enabled });
  }

  getAllExtensions(): ExtensionRecord[] {
    return this.#list.map((record) =>
      record.type === 'core' && !satisfiesVersionRange(shell.app.version, record.pelmorVersion)
        ? {
            ...record,
            incompatibleLatestVersion: record.version,
            requiredPelmorVersion: record.pelmorVersion,
          }
        : record,
    );
  }

  async setExtensionEnabled(id: string, enabled: boolean): Promise<void> {
    const record = this.find(id);
    if (!record) throw new Error('extension not found');
    if (id === BASE_PLUGIN_ID && !enabled)
      throw new Error(`${record.name} can't be disabled: every request needs it.`);
    if (record.type === 'community') {
      await saveCommunityPlugin({ ...record, enabled });
      this.#replace({ ...record, enabled });
      return;
    }
    await setListed(DISABLED, id, !enabled);
    if (enabled) await setListed(UNINSTALLED, id, false);
    await this.syncCoreExtensions();
  }
}

export const extensionManager = new ExtensionManager();
