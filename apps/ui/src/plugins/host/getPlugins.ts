/*
 * Brings the running plugins in line with a list of records. `getPlugins` first unloads everything
 * and empties the shared registries, then claims block types, imports the bundles, and runs each
 * plugin's `onload` one after the other. `loadedPlugins` carries what runs from one call to the
 * next, so that the next unload can find it and compare revisions. Calls must not overlap, since
 * they share that map and the registries; `reloadPlugins` sees to this. A plugin that fails to
 * load is recorded in the store and shown to the user, while the rest go on.
 */
import { type ExtensionManifest, type ExtensionRecord, isInstalled, requestTypesOf } from '@pelmor/contract';
import { coreNodeTypes, registerBlockOwnership } from '@pelmor/document';
import { withPluginTimeout } from '@pelmor/engine';
import { bridge } from '../../core/bridge';
import { registerHistoryHooks } from '../../core/history/historyHooks';
import { importCurlAsNewTab } from '../../core/import/importCurlAsNewTab';
import { extensionLogger } from '../../core/log/Logger';
import { requestOrchestrator } from '../../core/request-engine/requestOrchestrator';
import { requestTypes } from '../blockRegistries';
import { historyAdapterRegistry } from '../historyRegistries';
import { showPluginFailure } from '../showPluginFailure';
import { useEditorEnhancementStore } from '../useEditorEnhancementStore';
import { noContributions, usePluginStore } from '../usePluginStore';
import { createPlugin, type PluginHandle } from './createPlugin';
import { type ImportedBundle, importBundle } from './importBundle';
import { publishModuleMap } from './moduleMap';
import type { BundleSources } from './readBundles';

declare global {
  interface Window {
    /** The manifests that the loaded bundles of our own plugins carry, by id. */
    __pelmor_ota_manifests__: Record<string, ExtensionManifest>;
  }
}

window.__pelmor_ota_manifests__ = {};
// Runs as the module is evaluated, so the map is there before the first bundle is imported.
publishModuleMap();

const loadedPlugins = new Map<string, PluginHandle & Pick<ExtensionRecord, 'revision'>>();

/** Unloads every plugin and loads the enabled ones, in the order of the list. One that fails is reported and left out. */
export async function getPlugins(
  list: ExtensionRecord[],
  bundles: Map<string, BundleSources>,
): Promise<void> {
  usePluginStore.getState().clearPluginErrors();
  await unloadPlugins(list);
  registerHistoryHooks(importCurlAsNewTab);
  // Goes over the whole list, not just `enabled`: a disabled plugin still owns its blocks in
  // documents.
  for (const record of list) claimBlocks(record);
  for (const type of requestTypesOf(list)) requestTypes.add(type);

  const enabled = list.filter((record) => record.enabled);
  extensionLogger.info(`Loading ${enabled.length} enabled extension(s)`);
  const importOf = async (record: ExtensionRecord) =>
    withPluginTimeout('load', importBundle(record, (await bundles.get(record.id)) ?? []));
  // Ours are imported side by side. A community bundle may use an earlier plugin's helpers as it is evaluated.
  const imports = enabled.map((record) => (record.type === 'core' ? importOf(record) : undefined));
  // A later import may fail while the loop still waits for an earlier plugin. This keeps that from
  // counting as an unhandled rejection; `loadPlugin` still gets the failure when it awaits the
  // same promise.
  void Promise.allSettled(imports);
  // With core A, community B and core C, the imports of A and C are already under way, B's starts
  // once A has loaded, and C's `onload` waits for B.
  for (const [index, record] of enabled.entries())
    await loadPlugin(record, imports[index] ?? importOf(record));
  // Comes last, so that the blocks of the loaded plugins are registered and get no placeholder.
  await addPlaceholders(list);
  console.debug(`[Plugin Loader] Done. ${loadedPlugins.size} plugins loaded.`);
}

async function unloadPlugins(next: ExtensionRecord[]): Promise<void> {
  // Reads `loadedPlugins`, so it has to run before the map is cleared. A plugin loaded at revision
  // 3 and listed at 4 counts as changed, as does one that is now disabled or gone.
  const isSame = (id: string) =>
    next.some(
      (record) => record.id === id && record.enabled && record.revision === loadedPlugins.get(id)?.revision,
    );
  const changed = [...loadedPlugins.keys()].filter((id) => !isSame(id));
  // Unchanged plugins are unloaded too; each is told which ids changed. A rejection is logged, and
  // the next one still gets its turn.
  for (const [id, plugin] of loadedPlugins)
    await plugin
      .onunload(changed)
      .catch((failure) => extensionLogger.error(`Error unloading plugin ${id}:`, failure));
  loadedPlugins.clear();
  window.__pelmor_ota_manifests__ = {};
  // A plugin reaches these through the module map too, where no context keeps track.
  useEditorEnhancementStore.getState().clearAllExtensions();
  usePluginStore.setState(noContributions());
  historyAdapterRegistry.clear();
  requestOrchestrator.clear();
}

/** Lets documents keep the blocks of disabled plugins. */
async function addPlaceholders(list: ExtensionRecord[]): Promise<void> {
  for (const { id, enabled, capabilities } of list.filter(isInstalled)) {
    const owned = capabilities?.blocks?.owns;
    if (enabled || !Array.isArray(owned) || owned.length === 0) continue;
    extensionLogger.info(`Creating placeholders for disabled plugin: ${id} (${owned.length} blocks)`);
    const { createPlaceholderBlock } = await import('../../core/editors/pelmor/nodes/createPlaceholderBlock');
    for (const type of owned) {
      // Read afresh for each type, so a type that two disabled plugins claim gets one placeholder.
      const { pelmorExtensions, addPelmorExtension } = useEditorEnhancementStore.getState();
      const exists = type in coreNodeTypes || pelmorExtensions.some(({ name }) => name === type);
      if (!exists) addPelmorExtension(createPlaceholderBlock(type));
    }
  }
}

function claimBlocks({ id, name, version, capabilities }: ExtensionRecord): void {
  const owned = capabilities?.blocks?.owns;
  if (!Array.isArray(owned)) return;
  for (const type of owned) registerBlockOwnership(type, id, name, version);
}

async function loadPlugin(
  record: ExtensionRecord,
  importing: Promise<ImportedBundle | undefined>,
): Promise<void> {
  const { id, type, permissions } = record;
  const start = performance.now();
  const elapsed = () => `${(performance.now() - start).toFixed(2)}ms`;
  try {
    const bundle = await importing;
    // A core plugin without any source is left out with no error shown.
    if (!bundle) return;
    if (bundle.manifest) {
      window.__pelmor_ota_manifests__[id] = bundle.manifest;
      // Not waited for: the core answers in order, so the list that is read after the load has it.
      void bridge.extensions.updateCoreMeta(id, bundle.manifest);
    }
    const plugin = createPlugin(bundle.factory, id, { isCore: type === 'core', permissions });
    await plugin.onload();
    // Entered only once `onload` is through, so the next unload calls no plugin that failed here.
    loadedPlugins.set(id, { ...plugin, revision: record.revision });
    console.debug(`[Plugin Loader] ✓ Loaded ${id} in ${elapsed()}`);
  } catch (failure) {
    console.error(`[Plugin Loader] ✗ Failed to load ${id} after ${elapsed()}`, failure);
    // Anything can be thrown: a bare string becomes the message, and the entry then has no stack
    // part.
    const { message, stack } = failure instanceof Error ? failure : { message: String(failure), stack: '' };
    usePluginStore.getState().addPluginError(id, stack ? `${message}\n\nStack:\n${stack}` : message, 'load');
    showPluginFailure(record, message);
  }
}
