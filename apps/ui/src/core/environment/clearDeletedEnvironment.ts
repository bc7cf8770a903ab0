import type { EnvLoadResult } from '@pelmor/contract';
import { toast } from 'sonner';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { refresh } from '../cache/refresh';
import { onCoreEvent } from '../events/relayCoreEvents';
import { fileName, withSlashes } from '../helpers/paths';
import { boundBridge } from '../project/boundBridge';
import { cachedProject } from '../project/useAppState';

/** Else requests would silently take other values, such as those of production. */
export const sayLost = (key: string): string | number =>
  toast.warning(`There is no environment "${fileName(key)}", so none is in use`, {
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
  });

/** An environment whose file was deleted is no longer the active one, should the file come back. */
export function clearDeletedEnvironment(): void {
  onCoreEvent('file:delete', async ({ path }) => {
    if (!fileName(path).startsWith('.env')) return;
    const cached = getQueryClient().getQueryData<EnvLoadResult>(cacheKeys.environments(cachedProject()));
    const chosen = cached?.activeEnv ?? cached?.lostEnv;
    if (chosen && withSlashes(chosen) !== withSlashes(path)) return;
    await boundBridge().env.setActive('');
    await refresh(cacheKeys.environments(), cacheKeys.environmentKeys());
    if (chosen) sayLost(chosen);
  });
}
