import type { EnvLoadResult } from '@pelmor/contract';
import { getQueryClient } from '../boot/queryClient';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { fileName, withSlashes } from '../file-system/paths';
import { onCoreEvent } from './relayCoreEvents';

/** An environment whose file was deleted is no longer the active one, should the file come back. */
export function clearDeletedEnvironment(): void {
  onCoreEvent('file:delete', async ({ path }) => {
    if (!fileName(path).startsWith('.env')) return;
    const cached = getQueryClient().getQueryData<EnvLoadResult>(cacheKeys.environments());
    if (cached?.activeEnv && withSlashes(cached.activeEnv) !== withSlashes(path)) return;
    await bridge.env.setActive('');
    await refresh(cacheKeys.environments(), cacheKeys.environmentKeys());
  });
}
