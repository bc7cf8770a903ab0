import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh, removeGitQueries } from '../cache/refresh';
import { usePanelStore } from '../panels/usePanelStore';
import { setShownProject } from '../project/useAppState';

/** Leaves the window without a project. Its tabs and their drafts wait until it is opened again. */
export async function closeProject(): Promise<void> {
  if (!(await bridge.state.emptyActiveProject())) return;
  setShownProject(null);
  removeGitQueries();
  await refresh(
    cacheKeys.fileTree(),
    cacheKeys.projects(),
    cacheKeys.appState(),
    cacheKeys.panelTabs(),
    cacheKeys.environments(),
  );
  usePanelStore.getState().closeBottomPanel();
}
