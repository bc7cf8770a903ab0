import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import {
  coreExtensionChannels,
  type ExtensionRecord,
  extensionChannels,
  type PanelTab,
  pluginListChannels,
  type WindowAppState,
} from '@pelmor/contract';
import { pathInside } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { registerChannels, registerUnavailable } from '../ipc/registerChannels';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { tabLayout } from '../tabs/tabLayout';
import {
  activateTabInLayout,
  addTabToPanel,
  findTabInPanel,
  layoutsOf,
  removeExtensionTabsFromLayout,
  removeExtensionTabsFromSidebars,
} from '../windows/layout';
import { beforeQuit } from '../windows/quitGuard';
import { windowManager } from '../windows/windowManager';
import { listCommunityBundles } from './communityPlugins';
import { getBundledPlugins, getCachedPlugins, listCoreUpdates } from './corePlugins';
import { extensionManager } from './extensionManager';
import {
  getMainProcessExtensionResults,
  reloadMainProcessExtension,
  unloadMainProcessExtensions,
} from './mainProcessExtensions';
import { pluginsDir, shippedBundlesDir } from './pluginFolders';
import { registerPluginSettings } from './registerPluginSettings';

export function registerExtensionHandlers(): void {
  windowManager.onStateReady((_id, state) => {
    state.extensions = extensionManager.extensions;
  });
  beforeQuit(unloadMainProcessExtensions);
  registerPluginSettings();
  registerChannels(pluginListChannels, {
    'plugins:list': listCommunityBundles,
    'plugins:get': listCommunityBundles,
  });
  registerUnavailable(extensionChannels, 'Installing and removing plugins', {
    'extensions:getAll': () => extensionManager.getAllExtensions(),
    'extensions:updateCoreMeta': (_event, id, manifest) =>
      extensionManager.updateCoreExtensionMeta(id, manifest),
    'extensions:setEnabled': (_event, id, enabled) => setEnabled(id, enabled),
    'extensions:openDetails': openExtensionDetails,
  });
  registerUnavailable(coreExtensionChannels, 'Updating plugins', {
    'coreExtensions:getBundledPlugins': () => getBundledPlugins(extensionManager.coreRegistrySnapshot),
    'coreExtensions:getCachedPlugins': getCachedPlugins,
    'coreExtensions:readPluginFile': (_event, path) => readPluginFile(path),
    'coreExtensions:getMainProcessResults': getMainProcessExtensionResults,
    'coreExtensions:checkForUpdates': async (_event, id) => ({
      plugins: await listCoreUpdates(extensionManager.coreRegistrySnapshot, id),
    }),
  });
}

async function readPluginFile(path: string): Promise<string | null> {
  const isOfPlugin = [pluginsDir(), shippedBundlesDir()].some((folder) => pathInside(folder, path));
  return isOfPlugin ? readFile(path, 'utf8').catch(() => null) : null;
}

async function setEnabled(extensionId: string, enabled: boolean) {
  await extensionManager.setExtensionEnabled(extensionId, enabled);
  void reloadMainProcessExtension(extensionId);
  for (const { id, state } of windowManager.getAllWindows()) {
    if (!state) continue;
    if (enabled) addSidebarTab(state, extensionId);
    else removeTabs(state, extensionId);
    await windowManager.saveWindowState(id);
  }
  windowEventBroadcaster.emitEvent('extensions:changed');
  return { extensionId, enabled };
}

/** The page shows it only when the plugin registers a sidebar tab under its own id. */
function addSidebarTab({ sidebars: { left } }: WindowAppState, extensionId: string): void {
  if (left.tabs.some(({ meta }) => meta?.extensionId === extensionId)) return;
  const id = randomUUID();
  left.tabs.push({ id, type: 'custom', meta: { extensionId, customTabKey: extensionId } });
  left.activeTabId ??= id;
}

function removeTabs(state: WindowAppState, extensionId: string): void {
  for (const layout of layoutsOf(state)) removeExtensionTabsFromLayout(layout, extensionId);
  removeExtensionTabsFromSidebars(state.sidebars, extensionId);
}

/** Shows the page of a plugin: the tab that it already has, or a new one. */
async function openExtensionDetails(event: IpcEvent, { id, name }: ExtensionRecord) {
  const { layout, save } = tabLayout(event, 'No layout found to open tab.');
  const tab: PanelTab = {
    id: `extensionDetails-${id}`,
    type: 'extensionDetails',
    title: name,
    source: id,
    directory: null,
    meta: { extensionId: id },
  };
  const existing = findTabInPanel(layout, 'main', tab);
  if (!existing && !addTabToPanel(layout, 'main', tab)) throw new Error('Main panel not found.');
  const { id: tabId } = existing ?? tab;
  activateTabInLayout(layout, 'main', tabId);
  await save();
  return { tabId, alreadyExists: Boolean(existing) };
}
