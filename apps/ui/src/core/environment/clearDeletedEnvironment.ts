import type { EnvLoadResult } from '@pelmor/contract';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { refresh } from '../cache/refresh';
import { onCoreEvent } from '../events/relayCoreEvents';
import { fileName, withSlashes } from '../helpers/paths';
import { boundBridge } from '../project/boundBridge';
import { cachedProject } from '../project/useAppState';

/** An environment whose file was deleted is no longer the active one, should the file come back. */
export function clearDeletedEnvironment(): void {
  onCoreEvent('file:delete', async ({ path }) => {
    if (!fileName(path).startsWith('.env')) return;
    const cached = getQueryClient().getQueryData<EnvLoadResult>(cacheKeys.environments(cachedProject()));
    if (cached?.activeEnv && withSlashes(cached.activeEnv) !== withSlashes(path)) return;
    await boundBridge().env.setActive('');
    await refresh(cacheKeys.environments(), cacheKeys.environmentKeys());
  });
}
