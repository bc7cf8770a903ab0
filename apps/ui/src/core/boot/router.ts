import type { QueryClient } from '@tanstack/react-query';
import {
  createMemoryHistory,
  createRootRouteWithContext,
  createRoute,
  createRouter,
} from '@tanstack/react-router';
import { getQueryClient } from '../cache/queryClient';
import { AppLayout } from '../layout/AppLayout';
import { RootRouteComponent } from './RootRouteComponent';

export const rootRoute = createRootRouteWithContext<{ queryClient: QueryClient }>()({
  component: RootRouteComponent,
});

const indexRoute = createRoute({ getParentRoute: () => rootRoute, path: '/', component: AppLayout });

/** The window's address belongs to the shell, so the route lives in memory. */
export const router = createRouter({
  routeTree: rootRoute.addChildren([indexRoute]),
  history: createMemoryHistory(),
  context: { queryClient: getQueryClient() },
  // The window has its own error screen.
  disableGlobalCatchBoundary: true,
});

declare module '@tanstack/react-router' {
  interface Register {
    router: typeof router;
  }
}
