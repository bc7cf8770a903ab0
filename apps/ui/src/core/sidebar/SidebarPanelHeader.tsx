import type { SidebarId } from '@pelmor/contract';
import type { ReactNode } from 'react';
import { useShownSidebarTabs } from './useShownSidebarTabs';

/** The active tab's title, while the tabs themselves stand at the window's edge. */
export function SidebarPanelHeader({ side }: { side: SidebarId }): ReactNode {
  const { tabs, activeTabId, showsSearch } = useShownSidebarTabs(side);
  const active = tabs.find(({ tab }) => tab.id === activeTabId);
  if (!active) return null;
  return (
    <h2 className="flex h-8 shrink-0 items-center border-b border-border px-3 text-xs font-medium tracking-wide text-text-muted uppercase">
      {showsSearch ? 'Search' : active.title}
    </h2>
  );
}
