import { hashKey, type Query, type QueryClient, type QueryKey } from '@tanstack/react-query';
import { getQueryClient } from './queryClient';

/** Has everything below these keys read again from the core, once, however often a burst of events names a key. */
export async function refresh(...keys: QueryKey[]): Promise<void> {
  const unique = new Map(keys.map((key) => [hashKey(key), key]));
  await Promise.all([...unique.values()].map(refreshBelow));
}

async function refreshBelow(queryKey: QueryKey): Promise<void> {
  const client = getQueryClient();
  const isFirstRead = ({ state }: Query) => state.fetchStatus === 'fetching' && state.data === undefined;
  const running = client.getQueryCache().findAll({ queryKey, type: 'active', predicate: isFirstRead });
  await client.invalidateQueries({ queryKey });
  // A first read isn't begun anew, and may have missed the change.
  if (running.length > 0)
    await client.invalidateQueries({ queryKey, predicate: (query) => running.includes(query) });
}

/** Drops what was read of the previous project's repository. */
export function removeGitQueries(cache: QueryClient = getQueryClient()): void {
  const predicate = ({ queryKey: [name] }: Query) => typeof name === 'string' && name.startsWith('git:');
  cache.removeQueries({ predicate: (query) => predicate(query) && query.getObserversCount() === 0 });
  // A view would go on showing an entry that was removed below it, and no refresh would reach it.
  void cache.resetQueries({ predicate });
}
