import './styles/app.css';
import { connectToCore } from '@pelmor/shell/page';
import { QueryClientProvider } from '@tanstack/react-query';
import { RouterProvider } from '@tanstack/react-router';
import { createRoot } from 'react-dom/client';
import { followExtensionHook, publishEditorFramework, publishPageGlobals } from './core/boot/pageGlobals';
import { getQueryClient } from './core/boot/queryClient';
import { router } from './core/boot/router';
import { startPage } from './core/boot/startPage';
import { AppErrorBoundary } from './core/elements/ErrorBoundary';
import { Toaster } from './core/elements/Toaster';

publishPageGlobals();
const root = createRoot(document.getElementById('app') as HTMLElement);

async function boot(): Promise<void> {
  await startPage(await connectToCore());
  followExtensionHook();
  root.render(
    <AppErrorBoundary>
      <QueryClientProvider client={getQueryClient()}>
        <RouterProvider router={router} />
      </QueryClientProvider>
      <Toaster />
    </AppErrorBoundary>,
  );
  requestIdleCallback(() => void publishEditorFramework());
}

const Failed = ({ reason }: { reason: unknown }) => {
  throw reason;
};

boot().catch((reason: unknown) =>
  root.render(
    <AppErrorBoundary>
      <Failed reason={reason} />
    </AppErrorBoundary>,
  ),
);
