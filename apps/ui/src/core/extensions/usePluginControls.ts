/*
 * Joins an extension record with the plugin store into one object of state and actions for the
 * screen that draws it. The record and, for a core plugin, its stored update info pass through two
 * helpers, which decide what version is offered and what version is out of reach. Installing,
 * updating and uninstalling branch on the type: core plugins go to pluginActions, others to the
 * mutations of useExtensions. Switching takes the same path for both.
 */
import { BASE_PLUGIN_ID, type CoreUpdateInfo, type ExtensionRecord, isInstalled } from '@pelmor/contract';
import { useMutation } from '@tanstack/react-query';
import { usePluginStore } from '../../plugins/usePluginStore';
import { isBehind } from './isBehind';
import {
  checkPluginUpdate,
  installCorePlugin,
  type Screen,
  uninstallCorePlugin,
  updateCorePlugin,
} from './pluginActions';
import {
  useInstallExtension,
  useSetExtensionEnabled,
  useUninstallExtension,
  useUpdateExtension,
} from './useExtensions';

/** The version that an installed plugin can be updated to. */
export function updateOf(record: ExtensionRecord, info?: CoreUpdateInfo): string | undefined {
  // A plugin that isn't installed has nothing to update, whatever its latestVersion says.
  if (!isInstalled(record)) return undefined;
  if (record.type === 'community') return record.latestVersion;
  // With 1.1.0 as the remote version, a core plugin that is behind gets "1.1.0" if that is
  // compatible, else undefined.
  return isBehind(record, info) && info?.compatible ? info.remoteVersion : undefined;
}

function incompatibilityOf(
  { incompatibleLatestVersion, requiredPelmorVersion }: ExtensionRecord,
  info?: CoreUpdateInfo,
) {
  // An incompatible core update comes first; otherwise the record's own fields decide, and
  // undefined means that nothing is held back.
  if (info?.hasUpdate && !info.compatible)
    return { version: info.remoteVersion, range: info.requiredAppVersion };
  return incompatibleLatestVersion
    ? { version: incompatibleLatestVersion, range: requiredPelmorVersion }
    : undefined;
}

export type PluginControls = ReturnType<typeof usePluginControls>;

/** The state of a plugin and what can be done with it, the same for its card and its details page. */
export function usePluginControls(record: ExtensionRecord, screen: Screen) {
  const { id, type, enabled } = record;
  const isCore = type === 'core';
  const info = usePluginStore((store) => (isCore ? store.coreUpdateInfo[id] : undefined));
  const isInstalling = usePluginStore((store) => store.installingCorePlugins[id] === true);
  const error = usePluginStore((store) => store.pluginErrors.find(({ extensionId }) => extensionId === id));
  // The manifests are read only once the store is initialized. A loaded version then takes
  // precedence over the record's.
  const loadedVersion = usePluginStore(({ isInitialized }) =>
    isInitialized && isCore ? window.__pelmor_ota_manifests__?.[id]?.version : undefined,
  );
  const install = useInstallExtension();
  const update = useUpdateExtension();
  const uninstall = useUninstallExtension();
  const switching = useSetExtensionEnabled();
  const checking = useMutation({ mutationFn: checkPluginUpdate });
  const coreUninstall = useMutation({ mutationFn: () => uninstallCorePlugin(record, screen) });
  return {
    isInstalled: isInstalled(record),
    isRemovable: id !== BASE_PLUGIN_ID,
    version: loadedVersion ?? record.version,
    updateVersion: updateOf(record, info),
    incompatible: incompatibilityOf(record, info),
    error,
    isInstalling,
    isSwitching: switching.isPending,
    isChecking: checking.isPending,
    isUninstalling: coreUninstall.isPending || uninstall.isPending,
    // Core actions return promises, dropped here with void, so callers get undefined either way.
    install: () => (isCore ? void installCorePlugin(record, screen) : install.mutate(record)),
    update: () => (isCore ? void updateCorePlugin(record) : update.mutate(id)),
    uninstall: () => (isCore ? coreUninstall.mutate() : uninstall.mutate(id)),
    toggle: () => switching.mutate({ extensionId: id, enabled: !enabled }),
    check: () => checking.mutate(record),
  };
}
