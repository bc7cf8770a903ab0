import type { SidebarId, SidebarTab } from '@pelmor/contract';
import type { ReactNode } from 'react';
import { classes } from '../elements/classes';
import { Tip } from '../elements/Tip';
import { sidebarTabTypes } from './sidebarTabTypes';
import { activateSidebarTab, useSidebarTabs } from './useSidebarTabs';

interface SidebarTabBarProps {
  side: SidebarId;
  vertical?: boolean;
  /** No tab looks active. */
  forceInactive?: boolean;
  /** The panel that the bar opens and shuts. */
  panel?: { collapsed: boolean; toggle: () => void };
  /** Before a tab is activated. */
  onTabClick?: () => void;
}

export function SidebarTabBar({
  side,
  vertical,
  forceInactive,
  panel,
  onTabClick,
}: SidebarTabBarProps): ReactNode {
  const { data } = useSidebarTabs(side);

  const choose = (tab: SidebarTab, isActive: boolean) => {
    if (panel && (panel.collapsed || isActive)) panel.toggle();
    if (panel && !panel.collapsed && isActive) return;
    onTabClick?.();
    void activateSidebarTab({ sidebarId: side, tabId: tab.id });
  };

  return (
    <div
      role="tablist"
      aria-orientation={vertical ? 'vertical' : 'horizontal'}
      className={classes(
        'flex shrink-0 items-center gap-0.5',
        vertical ? 'w-10 flex-col border-r border-border bg-panel py-1.5' : 'h-8 px-1.5',
      )}
    >
      {data?.tabs.map((tab) => {
        const type = tab.type === 'custom' ? null : sidebarTabTypes[tab.type];
        if (!type) return null;
        const isActive = !forceInactive && tab.id === data.activeTabId;
        return (
          <Tip key={tab.id} label={type.title} side={vertical ? 'right' : 'bottom'}>
            <button
              type="button"
              role="tab"
              aria-label={type.title}
              aria-selected={isActive}
              onClick={() => choose(tab, isActive)}
              className={classes(
                'flex items-center justify-center rounded hover:bg-hover hover:text-text',
                vertical ? 'size-8' : 'h-6 w-7',
                isActive ? 'bg-active text-accent' : 'text-text-muted',
              )}
            >
              <type.icon size={vertical ? 20 : 14} strokeWidth={vertical ? 1.5 : 2} />
            </button>
          </Tip>
        );
      })}
    </div>
  );
}
