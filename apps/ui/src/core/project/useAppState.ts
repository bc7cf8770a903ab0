import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';

/** The window's state in the core; `activeDirectory` is the open project. */
export const useAppState = () =>
  useQuery({ queryKey: cacheKeys.appState(), queryFn: () => bridge.state.get() });

export const useActiveProject = (): string | null => useAppState().data?.activeDirectory ?? null;
