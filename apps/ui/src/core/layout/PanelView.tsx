import type { ReactNode } from 'react';
import { usePluginStore } from '../../plugins/usePluginStore';
import { ErrorBoundary } from '../elements/ErrorBoundary';
import { PanelContent } from '../tabs/PanelContent';
import { usePanelTabs } from '../tabs/usePanelTabs';

/** A panel's content, which may fail without taking anything else with it. */
export function PanelView({ panelId }: { panelId: 'main' | 'bottom' }): ReactNode {
  const isInitialized = usePluginStore((store) => store.isInitialized);
  const { data, dataUpdatedAt } = usePanelTabs(panelId);
  // Until the plugins are there, a document would open without their blocks.
  if (!isInitialized) return null;
  return (
    <div data-panel={panelId} className="contents">
      <ErrorBoundary resetKey={`${data?.activeTabId}-${dataUpdatedAt}`}>
        <PanelContent panelId={panelId} />
      </ErrorBoundary>
    </div>
  );
}
