/*
 * Refreshes the plugin registry and tells the user what is new. `refreshRegistry` fetches the
 * registry and the core update marks together, then refetches the extension list and counts the
 * updates. The marks have to be in the store before that count, which reads them from there. The
 * module's variables remember what was already told, so a periodic refresh speaks up only when a
 * count has grown.
 */
import { toast } from 'sonner';
import { usePluginStore } from '../../../plugins/usePluginStore';
import { bridge } from '../../bridge';
import { showFailure } from '../../elements/showFailure';
import { openExtensionBrowser } from '../../panels/openExtensionBrowser';
import { refetchExtensions } from '../useExtensions';
import { updateOf } from '../usePluginControls';

export const REGISTRY_REFRESH_INTERVAL_MS = 3_600_000;

// These last as long as the page: a view that is mounted again tells nothing twice.
let lastRegistryRefreshAt = 0;
/**
 * Once set, only a periodic refresh with a new highest count shows another updates toast.
 */
let updateToastShown = false;
let lastNewPluginCount = 0;
let highestNotifiedUpdateCount = 0;

/**
 * Stays false after a failed refresh, because the time is set only when the registry and the list
 * have both arrived.
 */
export const wasRegistryRefreshed = (): boolean => lastRegistryRefreshAt > 0;

async function loadCoreUpdateInfo(): Promise<void> {
  const { plugins } = await bridge.coreExtensions.checkForUpdates();
  // An empty answer leaves the marks in the store as they were.
  if (plugins.length > 0) usePluginStore.getState().setCoreUpdateInfo(plugins);
}

function tellNewPlugins(count: number, isPeriodic: boolean): void {
  // A periodic refresh has to beat the last count, the others only 0. After a count of 2, a
  // periodic 2 is silent, while a periodic 3 announces all 3, not the one that was added.
  if (count > (isPeriodic ? lastNewPluginCount : 0))
    toast.success(count === 1 ? '1 new plugin available' : `${count} new plugins available`);
  lastNewPluginCount = count;
}

function tellUpdates(count: number, isPeriodic: boolean, showUpdates: () => void): void {
  if (count > 0 && (!updateToastShown || (isPeriodic && count > highestNotifiedUpdateCount))) {
    updateToastShown = true;
    // A periodic refresh shows its toast without opening a panel in the middle of the user's work.
    if (!isPeriodic) void openExtensionBrowser();
    toast.info(count === 1 ? '1 plugin update available' : `${count} plugin updates available`, {
      description: 'Switch to "Updates" in the Plugin Manager to install.',
      action: { label: 'View', onClick: () => openExtensionBrowser().then(showUpdates) },
    });
  }
  // The mark never goes down: after 3 updates, a fall to 1 and a rise to 2 stay silent in periodic
  // refreshes.
  highestNotifiedUpdateCount = Math.max(highestNotifiedUpdateCount, count);
}

/** Only a refresh that the user asked for tells of its failure. */
export async function refreshRegistry(
  cause: 'start' | 'button' | 'periodic',
  showUpdates: () => void,
): Promise<void> {
  try {
    // Side by side, the two share one request to the registry.
    const [{ newPluginCount, error }] = await Promise.all([
      bridge.coreExtensions.fetchRegistry(),
      loadCoreUpdateInfo(),
    ]);
    // The answer can carry an error without the call rejecting. Throwing sends both kinds of
    // failure down the same path and skips the toasts.
    if (error) throw new Error(error);
    const list = await refetchExtensions();
    lastRegistryRefreshAt = Date.now();
    const { coreUpdateInfo } = usePluginStore.getState();
    const updates = list.filter((record) => updateOf(record, coreUpdateInfo[record.id]));
    tellNewPlugins(newPluginCount, cause === 'periodic');
    tellUpdates(updates.length, cause === 'periodic', showUpdates);
  } catch (failure) {
    if (cause === 'button') showFailure('Refresh failed.')(failure);
  }
}
