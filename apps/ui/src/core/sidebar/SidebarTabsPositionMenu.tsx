import { ContextMenu } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import { menuClasses } from '../elements/menuClasses';
import { useSidebarTabsPositionStore } from './useSidebarTabsPositionStore';

/** The menu of the left bar, which can lie above the sidebar or along the window's edge. */
export function SidebarTabsPositionMenu({ children }: { children: ReactElement }): ReactNode {
  const { position, togglePosition } = useSidebarTabsPositionStore();
  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger asChild>{children}</ContextMenu.Trigger>
      <ContextMenu.Portal>
        <ContextMenu.Content className={menuClasses.panel} collisionPadding={6}>
          <ContextMenu.Item className={menuClasses.row} onSelect={togglePosition}>
            {position === 'top' ? 'Move tabs to the side' : 'Move tabs to the top'}
          </ContextMenu.Item>
        </ContextMenu.Content>
      </ContextMenu.Portal>
    </ContextMenu.Root>
  );
}
