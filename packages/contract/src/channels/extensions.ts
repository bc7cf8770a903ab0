import { pushed, request } from '../channel';
import type {
  CoreCacheManifest,
  CoreUpdateInfo,
  CoreUpdateResult,
  ExtensionManifest,
  ExtensionRecord,
  ExtensionRelease,
  MainProcessLoadResult,
} from '../records/extension';

export const pluginListChannels = {
  /** The page bundles of the installed community plugins. */
  'plugins:list': request<() => string[]>(),
  'plugins:get': request<() => string[]>(),
};

export const pluginSettingsChannels = {
  'pluginSettings:get': request<(pluginId: string, key: string) => unknown>(),
  'pluginSettings:getAll': request<(pluginId: string) => Record<string, unknown>>(),
  'pluginSettings:set': request<(pluginId: string, key: string, value: unknown) => void>(),
  'pluginSettings:delete': request<(pluginId: string, key: string) => void>(),
  /** Without a value after a delete. */
  'pluginSettings:changed': pushed<[pluginId: string, key: string, value?: unknown]>(),
};

export const coreExtensionChannels = {
  'coreExtensions:getLocalManifest': request<() => CoreCacheManifest | null>(),
  'coreExtensions:checkForUpdates':
    request<(pluginId?: string) => { plugins: CoreUpdateInfo[]; error?: string }>(),
  'coreExtensions:getBundledPlugins': request<() => Record<string, string>>(),
  'coreExtensions:getCachedPlugins': request<() => Record<string, string>>(),
  'coreExtensions:checkAndUpdate': request<(pluginId?: string) => CoreUpdateResult>(),
  'coreExtensions:readPluginFile': request<(path: string) => string | null>(),
  'coreExtensions:restart': request<() => void>(),
  'coreExtensions:fetchRegistry': request<() => { newPluginCount: number; error?: string }>(),
  'coreExtensions:deleteCache': request<(pluginId: string) => void>(),
  'coreExtensions:getChangelog': request<(pluginId: string) => ExtensionRelease[] | null>(),
  'coreExtensions:getMainProcessResults': request<() => MainProcessLoadResult[]>(),
  'coreExtensions:mainProcessLoaded': pushed<[result: MainProcessLoadResult]>(),
  'coreExtensions:bundledPluginsChanged': pushed(),
};

export const extensionChannels = {
  'extensions:getAll': request<() => ExtensionRecord[]>(),
  'extensions:updateCoreMeta': request<(id: string, manifest: ExtensionManifest) => void>(),
  'extensions:install': request<(extension: ExtensionRecord) => { success: true }>(),
  /** The user is asked for the file. */
  'extensions:installFromZip':
    request<() => { success: boolean; extension?: ExtensionRecord; canceled?: true }>(),
  'extensions:uninstall': request<(id: string) => { success: true }>(),
  'extensions:uninstallCore': request<(id: string) => { success: true }>(),
  'extensions:reinstallCore': request<(id: string) => { success: true }>(),
  'extensions:setEnabled':
    request<(id: string, enabled: boolean) => { extensionId: string; enabled: boolean }>(),
  /** The list of plugins, which all windows share, has changed. */
  'extensions:changed': pushed(),
  'extensions:openDetails':
    request<(extension: ExtensionRecord) => { tabId: string; alreadyExists: boolean }>(),
  'extensions:update': request<(id: string) => { success: true; updatedExtension: ExtensionRecord }>(),
  'extensions:fetchReadme': request<(repo: string) => string>(),
  'extensions:fetchChangelog': request<(id: string, repo: string) => ExtensionRelease[] | null>(),
  'extensions:fetchManifest': request<(id: string, repo: string) => ExtensionManifest | null>(),
};
