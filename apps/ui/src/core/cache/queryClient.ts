import { QueryClient, timeoutManager } from '@tanstack/react-query';
import { pollingTimers } from './pollingTimers';

timeoutManager.setTimeoutProvider(pollingTimers);

const queryClient = new QueryClient({
  defaultOptions: {
    queries: {
      refetchOnWindowFocus: false,
      retryOnMount: false,
      // What several components show as they appear together is read once.
      staleTime: 1000,
      refetchInterval: 30_000,
      networkMode: 'always',
    },
    mutations: { networkMode: 'always' },
  },
});

/** The page's one cache of what the core knows. */
export const getQueryClient = (): QueryClient => queryClient;
