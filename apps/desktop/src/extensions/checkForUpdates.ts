/*
 * Compares the listed core plugins with the remote registry, and counts what the registry offers
 * that isn't here yet. A failed refresh doesn't reject: it becomes an `error` text in the result,
 * which callers have to look at.
 */
import type { CoreUpdateInfo, ExtensionRecord } from '@pelmor/contract';
import { appLogger, messageOf } from '../log/appLogger';
import { shell } from '../shell';
import { extensionManager } from './extensionManager';
import { refreshRegistry } from './pluginChanges';
import {
  countNewCommunityPlugins,
  remoteCorePlugin,
  remoteOnlyCorePlugins,
  remoteRegistry,
} from './registry/remoteRegistry';
import { isVersionGreater, satisfiesVersionRange } from './versionRules';

const CORE_REGISTRY_REFRESH_MS = 300_000;

let refreshedAt = 0;

function updateInfoOf(record: ExtensionRecord): CoreUpdateInfo {
  const { id, version } = record;
  const remote = remoteCorePlugin(id);
  // A plugin that the registry doesn't list is compared with its own version, so `hasUpdate` comes
  // out false.
  const remoteVersion = remote?.version ?? version;
  const pelmorVersion = remote?.pelmorVersion ?? record.pelmorVersion;
  const hasUpdate = isVersionGreater(remoteVersion, version);
  const compatible = satisfiesVersionRange(shell.app.version, pelmorVersion);
  appLogger.info(
    'plugin',
    `[CoreExtensions]   ${id}: effective=${version} remote=${remoteVersion} hasUpdate=${hasUpdate} compatible=${compatible}`,
  );
  const requiredAppVersion = compatible ? null : (pelmorVersion ?? null);
  return {
    pluginId: id,
    currentVersion: version,
    remoteVersion,
    pelmorVersion,
    hasUpdate,
    compatible,
    requiredAppVersion,
  };
}

/** Beside an `error`, the entries are those of the last good fetch. */
export async function checkForUpdates(
  onlyId?: string,
): Promise<{ plugins: CoreUpdateInfo[]; error?: string }> {
  let error: string | undefined;
  // A check of all plugins fetches anew. A check of one reuses what was fetched up to five minutes
  // ago, so that ten single checks in a row don't cause ten fetches.
  if (!onlyId || remoteRegistry.core.length === 0 || Date.now() - refreshedAt > CORE_REGISTRY_REFRESH_MS) {
    error = await refreshRegistry().then(() => undefined, messageOf);
    // Set after a failure too, so single checks don't repeat a failing fetch at once while older
    // entries are there.
    refreshedAt = Date.now();
  }
  const plugins = extensionManager.extensions
    .filter(({ id, type, repo }) => type === 'core' && repo && (!onlyId || id === onlyId))
    .map(updateInfoOf);
  return { plugins, ...(error && { error }) };
}

export async function fetchRegistry(): Promise<{ newPluginCount: number; error?: string }> {
  const error = await refreshRegistry().then(() => undefined, messageOf);
  if (error) return { newPluginCount: 0, error };
  // With three plugins that only the registry lists, one of them already downloaded, two count as
  // new.
  const newCore = remoteOnlyCorePlugins().filter(({ id }) => !extensionManager.find(id)?.isLocallyAvailable);
  return { newPluginCount: newCore.length + (await countNewCommunityPlugins()) };
}
