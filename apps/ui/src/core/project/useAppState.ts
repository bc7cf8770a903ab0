import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';

export const appStateQuery = { queryKey: cacheKeys.appState(), queryFn: () => bridge.state.get() };

/** The window's state in the core; `activeDirectory` is the open project. */
export const useAppState = () => useQuery(appStateQuery);

export { cachedProject } from '../cache/cachedProject';

export const useActiveProject = (): string | null => useAppState().data?.activeDirectory ?? null;
