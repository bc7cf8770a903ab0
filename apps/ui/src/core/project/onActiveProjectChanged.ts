/*
 * Brings the window over to another project: closes or drops what belonged to the last one,
 * refreshes the cached state and tells the plugins.
 */
import { emitPluginEvent } from '../../plugins/pluginEvents';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh, removeGitQueries } from '../cache/refresh';
import { hideTip } from '../elements/tipStore';
import { closeSearchAndFind } from '../find-bar/closeSearchAndFind';

/** Follows every change of the window's project. */
export async function onActiveProjectChanged(projectPath: string): Promise<void> {
  closeSearchAndFind();
  // It may name the project before.
  hideTip();
  removeGitQueries();
  const refreshed = refresh(
    cacheKeys.projects(),
    cacheKeys.appState(),
    cacheKeys.panelTabs(),
    cacheKeys.fileTree(),
    cacheKeys.environments(),
    cacheKeys.yamlEnvironments(),
  );
  // Sent while the refresh is still under way, so a listener can't count on the cache holding the
  // new project's data yet.
  emitPluginEvent('project:changed', { projectPath });
  await refreshed;
}
