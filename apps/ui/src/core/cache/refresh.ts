import type { QueryClient, QueryKey } from '@tanstack/react-query';
import { getQueryClient } from '../boot/queryClient';

/** Has everything below these keys read again from the core. */
export async function refresh(...keys: QueryKey[]): Promise<void> {
  await Promise.all(keys.map((queryKey) => getQueryClient().invalidateQueries({ queryKey })));
}

/** Drops what was read of the previous project's repository. */
export function removeGitQueries(cache: QueryClient = getQueryClient()): void {
  cache.removeQueries({
    predicate: ({ queryKey: [name] }) => typeof name === 'string' && name.startsWith('git:'),
  });
}
