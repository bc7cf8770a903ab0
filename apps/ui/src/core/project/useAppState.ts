import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';

type AppState = Awaited<ReturnType<typeof bridge.state.get>>;

export const appStateQuery = { queryKey: cacheKeys.appState(), queryFn: () => bridge.state.get() };

/** The window's state in the core; `activeDirectory` is the open project. */
export const useAppState = () => useQuery(appStateQuery);

/** As the page last had it. */
export const cachedProject = (): string | null =>
  getQueryClient().getQueryData<AppState>(cacheKeys.appState())?.activeDirectory || null;

export const useActiveProject = (): string | null => useAppState().data?.activeDirectory ?? null;
