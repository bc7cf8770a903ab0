import type { MainProcessLoadResult } from '@pelmor/contract';
import { bridge } from '../../core/bridge';
import { extensionLogger } from '../../core/log/Logger';
import { showPluginFailure } from '../showPluginFailure';
import { usePluginStore } from '../usePluginStore';

/** Reports what became of the plugins' core parts, also of those that were loaded before this page. */
export async function followCoreParts(): Promise<void> {
  async function report({ id, success, path, error = '', duration }: MainProcessLoadResult): Promise<void> {
    if (success) {
      extensionLogger.info(`[MainProcess] ✓ Loaded ${id} in ${duration.toFixed(1)}ms - ${path}`);
      return;
    }
    extensionLogger.warn(`[MainProcess] ✗ Failed to load ${id}: ${error}`);
    // The cached list doesn't have a plugin yet that is just being installed.
    const record = (await bridge.extensions.getAll()).find((other) => other.id === id);
    if (record?.enabled) showPluginFailure(record, error);
  }
  bridge.coreExtensions.onMainProcessExtensionLoaded(report);
  const results = await bridge.coreExtensions.getMainProcessResults();
  for (const latest of new Map(results.map((result) => [result.id, result])).values()) void report(latest);
}

export async function checkCoreUpdates(): Promise<void> {
  try {
    const { plugins, error } = await bridge.coreExtensions.checkForUpdates();
    if (error) console.warn('[CoreExtensions] Update check error:', error);
    else if (plugins.length > 0) usePluginStore.getState().setCoreUpdateInfo(plugins);
  } catch (failure) {
    console.warn('[CoreExtensions] Update check threw unexpectedly:', failure);
  }
}
