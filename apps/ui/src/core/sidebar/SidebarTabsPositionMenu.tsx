import { ContextMenu } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import { menuClasses } from '../elements/menuClasses';
import { useSidebarTabsPositionStore } from './useSidebarTabsPositionStore';

function focusMovedBar(): void {
  const tabs = document.querySelectorAll<HTMLElement>('[data-sidebar-bar="left"] [role="tab"]');
  [...tabs].find(({ tabIndex }) => tabIndex === 0)?.focus();
}

/** The menu of the left bar, which can lie above the sidebar or along the window's edge. */
export function SidebarTabsPositionMenu({ children }: { children: ReactElement }): ReactNode {
  const { position, togglePosition } = useSidebarTabsPositionStore();
  const move = () => {
    togglePosition();
    // It is drawn anew in its other place.
    requestAnimationFrame(focusMovedBar);
  };
  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger asChild>{children}</ContextMenu.Trigger>
      <ContextMenu.Portal>
        <ContextMenu.Content className={menuClasses.panel} collisionPadding={6}>
          <ContextMenu.Item className={menuClasses.row} onSelect={move}>
            {position === 'top' ? 'Move tabs to the side' : 'Move tabs to the top'}
          </ContextMenu.Item>
        </ContextMenu.Content>
      </ContextMenu.Portal>
    </ContextMenu.Root>
  );
}
