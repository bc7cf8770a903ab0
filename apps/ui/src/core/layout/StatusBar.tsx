import { PanelBottom, PanelLeft, PanelRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { Slot } from '../slots/Slot';
import { StatusButton } from './StatusButton';

interface StatusBarProps {
  isLeftCollapsed: boolean;
  isBottomCollapsed: boolean;
  isRightCollapsed: boolean;
  toggleLeft: () => void;
  toggleBottom: () => void;
  toggleRight: () => void;
}

export function StatusBar(properties: StatusBarProps): ReactNode {
  const { isLeftCollapsed, isBottomCollapsed, isRightCollapsed } = properties;
  return (
    <footer className="flex h-[22px] shrink-0 items-center border-t border-border bg-titlebar-bg px-1 text-xs text-text-muted">
      <StatusButton
        tip="Toggle left panel"
        shortcut="ToggleSidebar"
        icon={<PanelLeft size={14} />}
        aria-pressed={!isLeftCollapsed}
        onClick={properties.toggleLeft}
      />
      {/* What a narrow window has no room for is reached by the wheel, and by Tab. */}
      <div
        className="flex h-full min-w-0 flex-1 items-center overflow-x-auto [scrollbar-width:none]"
        onFocusCapture={({ target }) =>
          target.matches(':focus-visible') && target.scrollIntoView({ inline: 'nearest', block: 'nearest' })
        }
        onWheel={({ currentTarget, deltaY }) => currentTarget.scrollBy(deltaY, 0)}
      >
        <Slot name="statusBarLeft" />
        <span className="flex-1" />
        <Slot name="statusBarRight" />
      </div>
      <StatusButton
        tip="Toggle terminal"
        shortcut="ToggleTerminal"
        icon={<PanelBottom size={14} />}
        aria-pressed={!isBottomCollapsed}
        onClick={properties.toggleBottom}
      />
      <StatusButton
        tip="Toggle response panel"
        shortcut="ToggleResponsePanel"
        icon={<PanelRight size={14} />}
        aria-pressed={!isRightCollapsed}
        onClick={properties.toggleRight}
      />
    </footer>
  );
}
