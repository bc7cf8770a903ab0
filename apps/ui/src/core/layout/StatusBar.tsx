import { PanelBottom, PanelLeft, PanelRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { type ShortcutName, shortcutLabel } from '../commands/keyboardShortcuts';
import { classes } from '../elements/classes';
import { KeyCombo } from '../elements/KeyCombo';
import { Tip } from '../elements/Tip';
import { Slot } from '../slots/Slot';

interface StatusBarProps {
  version: string;
  isLeftCollapsed: boolean;
  isBottomCollapsed: boolean;
  isRightCollapsed: boolean;
  toggleLeft: () => void;
  toggleBottom: () => void;
  toggleRight: () => void;
}

interface PanelToggleProps {
  label: string;
  shortcut: ShortcutName;
  isOpen: boolean;
  onToggle: () => void;
  align?: 'start' | 'end';
  children: ReactNode;
}

function PanelToggle({ label, shortcut, isOpen, onToggle, align, children }: PanelToggleProps): ReactNode {
  const tip = (
    <span className="flex items-center gap-2">
      {label} <KeyCombo keys={shortcutLabel(shortcut)} size="sm" />
    </span>
  );
  return (
    <Tip label={tip} align={align}>
      <button
        type="button"
        aria-label={label}
        aria-pressed={isOpen}
        onClick={onToggle}
        className={classes(
          'flex h-full items-center px-1.5 hover:bg-hover hover:text-text',
          isOpen && 'text-accent',
        )}
      >
        {children}
      </button>
    </Tip>
  );
}

export function StatusBar(properties: StatusBarProps): ReactNode {
  const { version, isLeftCollapsed, isBottomCollapsed, isRightCollapsed } = properties;
  return (
    <footer className="flex h-[22px] shrink-0 items-center border-t border-border bg-titlebar-bg px-1 text-xs text-text-muted">
      <PanelToggle
        label="Toggle left panel"
        shortcut="ToggleSidebar"
        isOpen={!isLeftCollapsed}
        onToggle={properties.toggleLeft}
      >
        <PanelLeft size={14} />
      </PanelToggle>
      <Slot name="statusBarLeft" />
      <div className="ml-auto flex h-full items-center">
        <Slot name="statusBarRight" />
        {version && <span className="px-1.5 tabular-nums">v{version}</span>}
        <PanelToggle
          label="Toggle terminal"
          shortcut="ToggleTerminal"
          isOpen={!isBottomCollapsed}
          onToggle={properties.toggleBottom}
          align="end"
        >
          <PanelBottom size={14} />
        </PanelToggle>
        <PanelToggle
          label="Toggle response panel"
          shortcut="ToggleResponsePanel"
          isOpen={!isRightCollapsed}
          onToggle={properties.toggleRight}
          align="end"
        >
          <PanelRight size={14} />
        </PanelToggle>
      </div>
    </footer>
  );
}
