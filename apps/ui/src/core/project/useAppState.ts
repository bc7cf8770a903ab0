import type { WindowAppState } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cachedProject } from '../cache/cachedProject';
import { markTabsOutgoing } from '../cache/cachedTabs';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { focusTabContent } from '../focus/useTabFocusStore';

export const appStateQuery = { queryKey: cacheKeys.appState(), queryFn: () => bridge.state.get() };

/** The window's state in the core; `activeDirectory` is the open project. */
export const useAppState = () => useQuery(appStateQuery);

export { cachedProject };

const cachedState = (): WindowAppState | undefined =>
  getQueryClient().getQueryData<WindowAppState>(cacheKeys.appState());

/** For calls that don't say what they mean. Before the state is read, the core knows better. */
export const shownProject = (): { project: string | null } | undefined =>
  cachedState() && { project: cachedProject() };

/** Before anything of the next project is read, since each call says which project shows. */
export const setShownProject = (project: string | null): void => {
  if (project !== cachedProject()) {
    markTabsOutgoing(project);
    // What is typed from now on isn't for a tab that opens in the last project.
    focusTabContent(null);
  }
  getQueryClient().setQueryData<WindowAppState>(
    cacheKeys.appState(),
    (state) => state && { ...state, activeDirectory: project },
  );
};

export const useActiveProject = (): string | null => useAppState().data?.activeDirectory ?? null;
