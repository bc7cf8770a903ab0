/*
 * Connects the pages to the plugin code. Registration fills the hooks for window state, tab lookup
 * and quitting, then binds each channel to a handler. Handlers that change plugins pass the work
 * on to the extension manager, the installers or `pluginChanges`; those that read prefer files on
 * this machine, and for changelogs and community manifests turn to the repository when none is
 * found. The installers are imported only when first needed.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import {
  coreExtensionChannels,
  type ExtensionManifest,
  type ExtensionRecord,
  type ExtensionRelease,
  extensionChannels,
  type PanelTab,
  pluginListChannels,
} from '@pelmor/contract';
import { isRecord } from '@pelmor/engine';
import { pathInside } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { registerChannels } from '../ipc/registerChannels';
import { shell } from '../shell';
import { extensionLookup } from '../tabs/getTabContent';
import { tabLayout } from '../tabs/tabLayout';
import { activateTabInLayout, addTabToPanel, findTabInPanel } from '../windows/layout';
import { beforeQuit, restartApplication } from '../windows/quitGuard';
import { windowManager } from '../windows/windowManager';
import { checkForUpdates, fetchRegistry } from './checkForUpdates';
import { listCommunityBundles } from './communityPlugins';
import { getBundledPlugins, getCachedPlugins, readCoreCacheManifest } from './corePlugins';
import { extensionManager } from './extensionManager';
import { getMainProcessExtensionResults, unloadMainProcessExtensions } from './mainProcessExtensions';
import { pluginsChanged, setEnabled, uninstall } from './pluginChanges';
import { communityFolder, coreFolder, pluginsDir, readJsonIfValid, shippedBundlesDir } from './pluginFolders';
import { registerPluginSettings } from './registerPluginSettings';
import {
  fetchExtensionChangelog,
  fetchExtensionManifest,
  fetchExtensionReadme,
} from './registry/repositoryFiles';
import { watchDevPlugins } from './watchDevPlugins';

/**
 * The module system keeps the module after the first call, so later calls get the same one.
 */
const installer = () => import('./install/installCommunityPlugin');

export function registerExtensionHandlers(): void {
  // The list in a window's state is replaced by the manager's when that state is ready, whatever
  // had been stored with the window.
  windowManager.onStateReady((_id, state) => {
    state.extensions = extensionManager.extensions;
  });
  // Searches the manager's list anew on each call, so tabs see plugins that were added or changed
  // since the start.
  extensionLookup.find = (id) => extensionManager.getAllExtensions().find((record) => record.id === id);
  // Gives running core parts their `onunload` before the app ends.
  beforeQuit(unloadMainProcessExtensions);
  registerPluginSettings();
  watchDevPlugins();
  // Both channels answer with the same list.
  registerChannels(pluginListChannels, {
    'plugins:list': listCommunityBundles,
    'plugins:get': listCommunityBundles,
  });
  registerChannels(extensionChannels, {
    'extensions:getAll': () => extensionManager.getAllExtensions(),
    'extensions:updateCoreMeta': (_event, id, manifest) =>
      extensionManager.updateCoreExtensionMeta(id, manifest),
    'extensions:install': async (_event, record) => {
      await (await installer()).installCommunityExtension(record);
      return { success: true };
    },
    'extensions:installFromZip': chooseAndInstallZip,
    'extensions:update': async (_event, id) => ({
      success: true,
      updatedExtension: await (await installer()).updateCommunityExtension(id),
    }),
    'extensions:uninstall': (_event, id) => uninstall(id),
    'extensions:uninstallCore': (_event, id) => uninstall(id, 'core'),
    'extensions:reinstallCore': async (_event, id) => {
      // Must be done before `pluginsChanged`, which loads the core part according to the record.
      // If it fails, nothing is announced, whereas `uninstall` announces in either case.
      await extensionManager.reinstallCoreExtension(id);
      await pluginsChanged([id]);
      return { success: true };
    },
    'extensions:setEnabled': (_event, id, enabled) => setEnabled(id, enabled),
    'extensions:openDetails': openExtensionDetails,
    'extensions:fetchReadme': (_event, repo) => fetchExtensionReadme(repo),
    'extensions:fetchChangelog': async (_event, id, repo) =>
      (await readChangelog(id)) ?? fetchExtensionChangelog(repo),
    'extensions:fetchManifest': async (_event, id, repo) => {
      // The installed copy answers without the network. A file that is missing, unreadable or no
      // JSON object leads to the repository instead. An id that names no plugin folder throws
      // before either.
      const manifest = await readJsonIfValid(join(communityFolder(id), 'manifest.json'));
      return isRecord(manifest) ? (manifest as ExtensionManifest) : fetchExtensionManifest(repo);
    },
  });
  // `deleteCache` does the same as `extensions:uninstallCore`, but its `void` drops the result.
  // `getChangelog` stays on this machine, while `extensions:fetchChangelog` goes on to the
  // repository.
  registerChannels(coreExtensionChannels, {
    'coreExtensions:getBundledPlugins': getBundledPlugins,
    'coreExtensions:getCachedPlugins': getCachedPlugins,
    'coreExtensions:getLocalManifest': readCoreCacheManifest,
    'coreExtensions:readPluginFile': (_event, path) => readPluginFile(path),
    'coreExtensions:getChangelog': (_event, id) => readChangelog(id),
    'coreExtensions:getMainProcessResults': getMainProcessExtensionResults,
    'coreExtensions:fetchRegistry': fetchRegistry,
    'coreExtensions:checkForUpdates': (_event, id) => checkForUpdates(id),
    'coreExtensions:checkAndUpdate': async (_event, id) =>
      (await import('./install/updateCorePlugins')).checkAndUpdate(id),
    'coreExtensions:deleteCache': async (_event, id) => void (await uninstall(id, 'core')),
    'coreExtensions:restart': async () => void (await restartApplication()),
  });
}

async function chooseAndInstallZip({ window }: IpcEvent) {
  const [path] = await shell.dialogs.open(window, {
    title: 'Install Extension from Zip',
    kind: 'file',
    filters: [{ name: 'Zip Archives', extensions: ['zip'] }],
  });
  // Closing the dialog without a choice leaves `path` undefined. That is an ordinary answer for
  // the page and not an error.
  if (!path) return { success: false, canceled: true } as const;
  return { success: true, extension: await (await installer()).installFromZip(path) };
}

/** The release notes on this machine. */
async function readChangelog(id: string): Promise<ExtensionRelease[] | null> {
  // Building these folders also checks the id, and throws before it becomes part of the shipped
  // file's name below.
  const installed = [coreFolder(id), communityFolder(id)].map((folder) => join(folder, 'changelog.json'));
  // `Promise.all` keeps the order of the paths however fast each is read: the core folder, then
  // the community folder, then the shipped notes.
  const found = await Promise.all(
    [...installed, shippedBundlesDir(`${id}-changelog.json`)].map(readJsonIfValid),
  );
  // Missing files and JSON that is no array are passed over. An empty array counts as found, so
  // the caller doesn't go on to the repository.
  return found.find(Array.isArray) ?? null;
}

/**
 * The path comes from a page, so it must lie in the plugins' folder or that of the shipped
 * bundles. A path elsewhere and a file that can't be read both give null.
 */
async function readPluginFile(path: string): Promise<string | null> {
  const isOfPlugin = [pluginsDir(), shippedBundlesDir()].some((folder) => pathInside(folder, path));
  return isOfPlugin ? readFile(path, 'utf8').catch(() => null) : null;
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
  // Looked up before adding, so that opening the details twice shows one tab.
  const existing = findTabInPanel(layout, 'main', tab);
  // Adding is tried only when no tab was found; it then fails if the layout has no main panel.
  if (!existing && !addTabToPanel(layout, 'main', tab)) throw new Error('Main panel not found.');
  // A tab that was found keeps its own id, and that id must be activated and returned.
  const { id: tabId } = existing ?? tab;
  activateTabInLayout(layout, 'main', tabId);
  // Saved after activation, so the new tab and the choice of the active one are stored together.
  await save();
  return { tabId, alreadyExists: Boolean(existing) };
}
