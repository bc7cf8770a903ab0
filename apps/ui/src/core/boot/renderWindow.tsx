import type { PageConnection } from '@pelmor/contract';
import { QueryClientProvider } from '@tanstack/react-query';
import { RouterProvider } from '@tanstack/react-router';
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { followExtensionHook, publishPageGlobals } from '../../plugins/pageGlobals';
import { whenPluginsLoaded } from '../../plugins/usePluginStore';
import { getQueryClient } from '../cache/queryClient';
import { AppErrorBoundary } from '../elements/ErrorBoundary';
import { Toaster } from '../elements/Toaster';
import { holdKeys } from '../focus/holdKeys';
import { features } from './features';
import { router } from './router';
import { startPage } from './startPage';

publishPageGlobals();
const root = createRoot(document.getElementById('app') as HTMLElement);

async function drawWindow(connection: PageConnection): Promise<void> {
  try {
    // With its route and its data at hand, the whole window shows at once.
    await Promise.all([startPage(connection), router.load()]);
  } catch (failure) {
    renderFailure(failure);
    return;
  }
  followExtensionHook();
  // In one piece: drawn in slices, the window would wait for everything else that the page has to do.
  flushSync(() =>
    root.render(
      <AppErrorBoundary>
        <QueryClientProvider client={getQueryClient()}>
          <RouterProvider router={router} />
        </QueryClientProvider>
        <Toaster />
      </AppErrorBoundary>,
    ),
  );
}

export async function renderWindow(connection: PageConnection): Promise<void> {
  // Whoever doesn't wait for the window has their keys done once it can be seen.
  await holdKeys(() => drawWindow(connection));
  // The page is idle while it waits for the plugins too, but its start isn't over.
  await whenPluginsLoaded();
  requestIdleCallback(() => Promise.allSettled(features.map(({ whenIdle }) => whenIdle?.())));
}

function Failed({ reason }: { reason: unknown }): ReactNode {
  throw reason;
}

export function renderFailure(reason: unknown): void {
  root.render(
    <AppErrorBoundary>
      <Failed reason={reason} />
    </AppErrorBoundary>,
  );
}
