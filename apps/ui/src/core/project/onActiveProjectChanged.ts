import { emitPluginEvent } from '../../plugins/pluginEvents';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh, removeGitQueries } from '../cache/refresh';
import { hideTip } from '../elements/tipStore';
import { closeSearchAndFind } from '../find-bar/closeSearchAndFind';
import { focusTabContent } from '../focus/useTabFocusStore';

/** Follows every change of the window's project. */
export async function onActiveProjectChanged(projectPath: string): Promise<void> {
  closeSearchAndFind();
  // What is typed from now on isn't for a tab that opens in the last project.
  focusTabContent(null);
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
  emitPluginEvent('project:changed', { projectPath });
  await refreshed;
}
