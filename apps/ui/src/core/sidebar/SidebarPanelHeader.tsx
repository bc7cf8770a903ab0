import type { SidebarId } from '@pelmor/contract';
import type { ReactNode } from 'react';
import { sidebarTabTypes } from './sidebarTabTypes';
import { useSidebarTabs } from './useSidebarTabs';

/** The active tab's title, while the tabs themselves stand at the window's edge. */
export function SidebarPanelHeader({ side }: { side: SidebarId }): ReactNode {
  const { data } = useSidebarTabs(side);
  const active = data?.tabs.find(({ id }) => id === data.activeTabId);
  if (!active || active.type === 'custom') return null;
  return (
    <h2 className="flex h-8 shrink-0 items-center px-3 text-xs font-medium tracking-wide text-text-muted uppercase">
      {sidebarTabTypes[active.type].title}
    </h2>
  );
}
