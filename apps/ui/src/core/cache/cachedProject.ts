import type { Channels, ResultOf } from '@pelmor/contract';
import { cacheKeys } from './cacheKeys';
import { getQueryClient } from './queryClient';

type AppState = ResultOf<Channels['state:get']>;

/** The open project, as the page last had it. */
export const cachedProject = (): string | null =>
  getQueryClient().getQueryData<AppState>(cacheKeys.appState())?.activeDirectory || null;
