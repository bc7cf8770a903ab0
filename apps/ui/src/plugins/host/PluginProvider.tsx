import { lazy, type ReactNode, Suspense } from 'react';
import { ErrorBoundary } from '../../core/elements/ErrorBoundary';
import { usePluginStore } from '../usePluginStore';
import { PluginLoadingSplash } from './PluginLoadingSplash';

const PluginErrorFallback = lazy(() => import('./PluginErrorFallback'));

/** Holds the window back until the plugins were loaded once, and offers a way out when one of them breaks it. */
export function PluginProvider({ children }: { children: ReactNode }): ReactNode {
  const hasEverInitialized = usePluginStore((store) => store.hasEverInitialized);
  if (!hasEverInitialized) return <PluginLoadingSplash />;
  return (
    <ErrorBoundary
      level="plugin"
      fallbackRender={(caught) => (
        <Suspense>
          <PluginErrorFallback {...caught} />
        </Suspense>
      )}
    >
      {children}
    </ErrorBoundary>
  );
}
