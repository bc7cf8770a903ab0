export interface ExtensionCapabilities {
  ui?: {
    buttons?: { id: string; tooltip?: string; description?: string; location?: string }[];
    panels?: { id: string; title?: string; description?: string }[];
  };
  blocks?: {
    /** The block types that belong to the plugin. */
    owns?: string[];
    /** Those of them that are requests, of which a section takes one. */
    requests?: string[];
    description?: string;
  };
  slashCommands?: { groups?: { name: string; commands: string[] }[] };
  paste?: { patterns?: { name: string; description?: string }[] };
  requestPipeline?: { description?: string };
}

export type ExtensionPermission = 'settings' | 'commandPalette' | 'contextMenus' | 'events' | 'filesystem';

/** What a plugin's author writes into its `manifest.json`. */
export interface ExtensionManifest {
  id?: string;
  name?: string;
  version?: string;
  description?: string;
  author?: string;
  icon?: string;
  readme?: string;
  capabilities?: ExtensionCapabilities;
  features?: string[];
  dependencies?: unknown;
  /** It has a part that runs in the core. */
  mainProcess?: boolean;
  permissions?: ExtensionPermission[];
  /** The range of application versions that it needs. */
  pelmorVersion?: string;
  [key: string]: unknown;
}

export interface ExtensionRecord {
  id: string;
  type: 'core' | 'community';
  name: string;
  description?: string;
  author?: string;
  version: string;
  /** Absent while a community plugin isn't installed. */
  enabled?: boolean;
  readme?: string;
  capabilities?: ExtensionCapabilities;
  features?: string[];
  repo?: string;
  icon?: string;
  mainProcess?: boolean;
  pelmorVersion?: string;
  /** These three only of core plugins. */
  priority?: number;
  bundled?: boolean;
  isLocallyAvailable?: boolean;
  /** These three only of community plugins. */
  installedPath?: string;
  dependencies?: unknown;
  permissions?: ExtensionPermission[];
  /** Another version that this application can run; the next two tell of one that it can't. */
  latestVersion?: string;
  incompatibleLatestVersion?: string;
  requiredPelmorVersion?: string;
  /** Counts this run's changes to the plugin's files and state; a window loads it anew when it differs. */
  revision?: number;
}

export const isInstalled = ({ type, isLocallyAvailable, installedPath }: ExtensionRecord): boolean =>
  type === 'core' ? isLocallyAvailable !== false : Boolean(installedPath);

/** The request blocks of all plugins, whether or not they are loaded. */
export const requestTypesOf = (plugins: Pick<ExtensionRecord, 'capabilities'>[]): string[] =>
  plugins.flatMap(({ capabilities }) => {
    const requests = capabilities?.blocks?.requests;
    return Array.isArray(requests) ? requests : [];
  });

/** One plugin in the registry, or in the snapshot of it that ships with the application. */
export interface RegistryEntry extends Partial<ExtensionRecord> {
  id: string;
  type: 'core' | 'community';
  hasRunner?: boolean;
  runnerAsset?: string;
}

/** The plugin that every request needs: it loads first and can't be disabled. */
export const BASE_PLUGIN_ID = 'pelmor-request-blocks';

/** The modules that a community bundle may import, and the file beside the bundle that stands for each. */
export const SHIM_FILE_NAMES = {
  'react/jsx-dev-runtime': '__pelmor_shim_react_jsx_dev_runtime__.js',
  'react/jsx-runtime': '__pelmor_shim_react_jsx_runtime__.js',
  'react-dom/client': '__pelmor_shim_react_dom_client__.js',
  'react-dom': '__pelmor_shim_react_dom__.js',
  react: '__pelmor_shim_react__.js',
  '@pelmor/sdk/ui': '__pelmor_shim_sdk_ui__.js',
  '@pelmor/sdk': '__pelmor_shim_sdk__.js',
};

export interface ExtensionRelease {
  version: string;
  title?: string;
  date?: string;
  description?: string;
  /** By kind of change, such as "Added". */
  changes?: Record<string, string[]>;
}

export interface CoreCacheManifest {
  updatedAt: string;
  plugins: Record<
    string,
    {
      version: string;
      name: string;
      file?: string;
      repo: string;
      manifestFile: string;
      mainFile?: string;
      skillFile?: string;
      pelmorVersion?: string;
    }
  >;
}

export interface CoreUpdateInfo {
  pluginId: string;
  currentVersion: string | null;
  remoteVersion: string;
  pelmorVersion?: string;
  hasUpdate: boolean;
  compatible: boolean;
  requiredAppVersion: string | null;
}

export interface CoreUpdateResult {
  updated: string[];
  /** Nothing was updated, nothing failed and nothing needs a newer application. */
  upToDate: boolean;
  incompatible: string[];
  incompatibleVersions: Record<string, { version: string; requiredPelmorVersion: string }>;
  /** The ids whose reasons `error` gives. */
  failed: string[];
  error?: string;
}

/** What became of loading the core part of a plugin. */
export interface MainProcessLoadResult {
  id: string;
  success: boolean;
  path: string;
  error?: string;
  duration: number;
}

/** A copy of a shipped bundle, not a download. */
export const isSeededCopy = ({ file, version }: CoreCacheManifest['plugins'][string]): boolean =>
  file === `${version}.js`;
