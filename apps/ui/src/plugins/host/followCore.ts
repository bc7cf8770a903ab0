import type { ExtensionRecord, MainProcessLoadResult } from '@pelmor/contract';
import { bridge } from '../../core/bridge';
import { extensionLogger } from '../../core/log/Logger';
import { showPluginFailure } from '../showPluginFailure';
import { usePluginStore } from '../usePluginStore';

/** Reports what became of the plugins' core parts, also of those that were loaded before this page. */
export async function followCoreParts(find: (id: string) => ExtensionRecord | undefined): Promise<void> {
  function report({ id, success, path, error = '', duration }: MainProcessLoadResult): void {
    if (success) {
      extensionLogger.info(`[MainProcess] ✓ Loaded ${id} in ${duration.toFixed(1)}ms - ${path}`);
      return;
    }
    extensionLogger.warn(`[MainProcess] ✗ Failed to load ${id}: ${error}`);
    const record = find(id);
    if (record?.enabled) showPluginFailure(record.name || id, error);
  }
  bridge.coreExtensions.onMainProcessExtensionLoaded(report);
  const results = await bridge.coreExtensions.getMainProcessResults();
  for (const latest of new Map(results.map((result) => [result.id, result])).values()) report(latest);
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
