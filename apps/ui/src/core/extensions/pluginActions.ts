// What the buttons of cards and details pages do where one call isn't enough. Each ends with a toast and never fails.

import { type CoreUpdateResult, type ExtensionRecord, messageOf } from '@pelmor/contract';
import { toast } from 'sonner';
import { usePluginStore } from '../../plugins/usePluginStore';
import { bridge } from '../bridge';
import { showFailure } from '../elements/showFailure';
import { markGettingStartedStep } from '../getting-started/useGettingStartedStore';
import { refetchExtensions, whileInstalling } from './useExtensions';

/**
 * The place of the pressed button. It affects the wording of toasts and also the steps that an
 * uninstall takes.
 */
export type Screen = 'card' | 'details';

/**
 * Version "2.1.0" with range ">=3.0" gives "v2.1.0 requires Pelmor >=3.0".
 */
export const needsNewerPelmor = (version?: string, range?: string | null) =>
  `v${version} requires Pelmor ${range}`;

/**
 * Renews the whole list and then picks one record, so callers see the state after their change.
 * Undefined means that the plugin is no longer listed.
 */
const refetchRecord = async (id: string) => (await refetchExtensions()).find((record) => record.id === id);

/** A plugin that failed keeps its mark; one that needs a newer application is marked as such. */
export function recordUpdateResult(
  ids: string[],
  { updated, failed, incompatibleVersions, error }: CoreUpdateResult,
): void {
  // Only marks already in the store are rewritten; a plugin without one doesn't gain one here.
  const { coreUpdateInfo, setCoreUpdateInfo } = usePluginStore.getState();
  // Plugins with no update left to make. For ids a and b with b failed, a is settled and b keeps
  // its mark. An error that names no failed plugin says nothing about the requested ids, so then
  // only those in `updated` are settled.
  const settled = [
    ...updated,
    ...(error && failed.length === 0 ? [] : ids.filter((id) => !failed.includes(id))),
  ];
  setCoreUpdateInfo(
    Object.values(coreUpdateInfo).map((info) => {
      // Looked at before `settled`, because a refused plugin that isn't among the failed is in
      // that list too and would lose its mark.
      const refused = incompatibleVersions[info.pluginId];
      if (!refused) return settled.includes(info.pluginId) ? { ...info, hasUpdate: false } : info;
      const { version: remoteVersion, requiredPelmorVersion: requiredAppVersion } = refused;
      return { ...info, hasUpdate: true, compatible: false, remoteVersion, requiredAppVersion };
    }),
  );
}

/**
 * Tries a download first and falls back on the bundled copy. Whether it worked is read from the
 * refetched record, as the answer alone doesn't tell if the bundled copy came back.
 */
export async function installCorePlugin({ id, name, repo }: ExtensionRecord, screen: Screen): Promise<void> {
  try {
    const result = await whileInstalling([id], async () => {
      // Without a repository there is only the shipped copy.
      const answer = repo ? await bridge.coreExtensions.checkAndUpdate(id) : undefined;
      // After a download the plugin only needs switching on. An answer without updates, whether
      // from an error or a refused version, leads to the bundled copy, as does having no answer.
      if (answer?.updated.length) await bridge.extensions.setEnabled(id, true);
      else await bridge.extensions.reinstallCore(id);
      return answer;
    });
    if (result) recordUpdateResult([id], result);
    if (result?.updated.length) markGettingStartedStep('pluginActions');
    const isBack = (await refetchRecord(id))?.isLocallyAvailable;
    const description = result?.error;
    // The order of these cases matters. A refused version is told before any error, and plain
    // success comes only after the case of a bundled copy with an error. What remains has failed,
    // and the text depends on whether there was a repository to download from.
    if (result?.incompatible.includes(id)) {
      const latest = screen === 'card' ? 'Latest version' : `Latest version of ${name}`;
      if (isBack) toast.warning(`${latest} requires a newer Pelmor. Enabled bundled version.`);
      else toast.error(`${name} requires a newer Pelmor. Update the app to install.`);
    } else if (isBack && description) {
      toast.warning(`Could not reach server. Enabled bundled version of ${name}.`, { description });
    } else if (isBack) toast.success(`${name} installed.`);
    else if (repo) toast.error(`Could not download ${name}. Check your connection.`, { description });
    else toast.error(`${name} isn't part of this build, and the registry names no repository for it.`);
  } catch (failure) {
    showFailure('Install failed unexpectedly.')(failure);
  }
}

export async function updateCorePlugin({ id, name }: ExtensionRecord): Promise<void> {
  try {
    const result = await whileInstalling([id], () => bridge.coreExtensions.checkAndUpdate(id));
    recordUpdateResult([id], result);
    const refused = result.incompatibleVersions[id];
    // The first case that fits picks the toast, so an error reported along with a successful
    // update isn't shown. The last one is reached when nothing was updated, failed or refused.
    if (result.updated.length > 0) toast.success(`${name} updated.`);
    else if (result.error) toast.error(`Update failed: ${result.error}`);
    else if (refused) toast.warning(needsNewerPelmor(refused.version, refused.requiredPelmorVersion));
    else toast.success(`${name} is already up to date.`);
  } catch (failure) {
    showFailure('Update failed unexpectedly.')(failure);
  }
}

export async function uninstallCorePlugin({ id, name }: ExtensionRecord, screen: Screen): Promise<void> {
  // Marked ahead of the removal, so the step counts even if that fails.
  if (screen === 'details') markGettingStartedStep('pluginActions');
  try {
    await bridge.coreExtensions.deleteCache(id);
    // One that only the registry knew may be gone from the list.
    if ((await refetchRecord(id)) && screen === 'card') await bridge.extensions.setEnabled(id, false);
    toast.success(`${name} removed. Click Install to re-download.`);
  } catch (failure) {
    showFailure('Failed to uninstall plugin.')(failure);
  }
}

/** For both kinds of plugin: one fetch of the registry renews the marks of all. */
export async function checkPluginUpdate({ id, name }: ExtensionRecord): Promise<void> {
  try {
    const { plugins, error } = await bridge.coreExtensions.checkForUpdates();
    // Thrown before the store is written, so a failed check leaves the earlier marks in place.
    if (error) throw new Error(error);
    usePluginStore.getState().setCoreUpdateInfo(plugins);
    // Found only if the check reports an update for this plugin; otherwise the refetched record
    // decides alone.
    const info = plugins.find(({ pluginId, hasUpdate }) => pluginId === id && hasUpdate);
    const record = await refetchRecord(id);
    // A compatible update from the check wins, else the record's own latest version is used.
    const latest = info?.compatible ? info.remoteVersion : record?.latestVersion;
    // Also set when `latest` is, so `latest` has to be tested first. With an incompatible 2.0.0
    // from the check and no `latestVersion` on the record, `latest` is undefined and the toast
    // warns about v2.0.0.
    const refused = info?.remoteVersion ?? record?.incompatibleLatestVersion;
    if (latest) toast.info(`Update available: v${latest}`);
    else if (refused)
      toast.warning(needsNewerPelmor(refused, info?.requiredAppVersion ?? record?.requiredPelmorVersion));
    else toast.success(`${name} is up to date.`);
  } catch (failure) {
    toast.error(`Update check failed: ${messageOf(failure)}`);
  }
}
