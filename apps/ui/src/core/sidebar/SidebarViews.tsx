import type { SidebarId } from '@pelmor/contract';
import type { ReactNode } from 'react';
import { sidebarTabTypes } from './sidebarTabTypes';
import { useSidebarTabs } from './useSidebarTabs';

/** Keeps every view of a side mounted, so that switching between them loses nothing. */
export function SidebarViews({ side }: { side: SidebarId }): ReactNode {
  const { data } = useSidebarTabs(side);
  const active = data?.tabs.find(({ id }) => id === data.activeTabId);
  return Object.entries(sidebarTabTypes)
    .filter(([, type]) => type.side === side)
    .map(([name, { view: View }]) => (
      <div key={name} className="h-full" hidden={active?.type !== name}>
        <View />
      </div>
    ));
}
