import { randomUUID } from 'node:crypto';
import type { WindowAppState } from '@pelmor/contract';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { layoutsOf, removeExtensionTabsFromLayout, removeExtensionTabsFromSidebars } from '../windows/layout';
import { windowManager } from '../windows/windowManager';
import { extensionManager } from './extensionManager';
import { reloadMainProcessExtension, unloadMainProcessExtension } from './mainProcessExtensions';
import { fetchRemoteRegistry } from './registry/remoteRegistry';

/**
 * Every change of the list ends here, and only here is it announced. The plugins that it names are loaded anew or
 * unloaded, in the core and in every window; one that is off now loses its tabs.
 */
export async function pluginsChanged(ids: string[]): Promise<void> {
  await extensionManager.syncCoreExtensions();
  for (const id of ids) {
    extensionManager.raiseRevision(id);
    void reloadMainProcessExtension(id);
  }
  const switchedOff = ids.filter((id) => !extensionManager.find(id)?.enabled);
  const windows = windowManager.getAllWindows();
  for (const { state } of windows) if (state) for (const id of switchedOff) removeTabs(state, id);
  windowEventBroadcaster.emitEvent('extensions:changed');
  if (ids.length > 0) for (const { id, state } of windows) if (state) await windowManager.saveWindowState(id);
}

function removeTabs(state: WindowAppState, extensionId: string): void {
  for (const layout of layoutsOf(state)) removeExtensionTabsFromLayout(layout, extensionId);
  removeExtensionTabsFromSidebars(state.sidebars, extensionId);
}

/** The page shows it only when the plugin registers a sidebar tab under its own id. */
function addSidebarTab({ sidebars: { left } }: WindowAppState, extensionId: string): void {
  if (left.tabs.some(({ meta }) => meta?.extensionId === extensionId)) return;
  const id = randomUUID();
  left.tabs.push({ id, type: 'custom', meta: { extensionId, customTabKey: extensionId } });
  left.activeTabId ??= id;
}

export async function setEnabled(extensionId: string, enabled: boolean) {
  await extensionManager.setExtensionEnabled(extensionId, enabled);
  if (enabled)
    for (const { state } of windowManager.getAllWindows()) if (state) addSidebarTab(state, extensionId);
  await pluginsChanged([extensionId]);
  return { extensionId, enabled };
}

/** The core part ends while its files are still there. Should removing them fail, it is loaded again. */
export async function uninstall(
  id: string,
  type = extensionManager.find(id)?.type,
): Promise<{ success: true }> {
  await unloadMainProcessExtension(id);
  try {
    if (type === 'core') await extensionManager.uninstallCoreExtension(id);
    else await extensionManager.uninstallCommunityExtension(id);
  } finally {
    await pluginsChanged([id]);
  }
  return { success: true };
}

/** Fails with a reason for the user. */
export async function refreshRegistry(): Promise<void> {
  if (await fetchRemoteRegistry()) await pluginsChanged([]);
}
