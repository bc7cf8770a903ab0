import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Group, Panel, type PanelImperativeHandle } from 'react-resizable-panels';
import { Later } from '../elements/Later';
import { focusMainPanel } from '../focus/focusMainPanel';
import { readStoredJson, writeStored } from '../storage';
import { PanelResizeHandle } from './PanelResizeHandle';

interface SidePanelProps {
  id: string;
  /** The name under which its size is kept. */
  sizeName: string;
  open: boolean;
  /** Percent, while the user hasn't chosen a size. */
  defaultSize: number;
  /** Pixels as a number, anything else as a text with its unit. */
  minSize: number | string;
  children: ReactNode;
}

interface SplitPanelProps extends Omit<SidePanelProps, 'sizeName'> {
  /** What users call the panel. */
  label: string;
  sizeName?: string;
  orientation: 'horizontal' | 'vertical';
  /** On which side of the main part the panel lies. */
  place: 'before' | 'after';
  /** The user dragged it shut or open. */
  onOpenChange: (open: boolean) => void;
  /** None, and the main part stands alone. */
  panel: ReactNode;
  mainMinSize: number | string;
}

const storageKey = (sizeName: string) => `pelmor:panel-size:${sizeName}`;

function storedSize(sizeName: string, defaultSize: number): number {
  const size = readStoredJson(storageKey(sizeName));
  return typeof size === 'number' && size > 0 && size < 100 ? size : defaultSize;
}

function SidePanel({ id, sizeName, open, defaultSize, minSize, children }: SidePanelProps): ReactNode {
  const element = useRef<HTMLDivElement>(null);
  const handle = useRef<PanelImperativeHandle>(null);
  const [initialSize] = useState(() => (open ? storedSize(sizeName, defaultSize) : 0));
  const wasOpen = useRef(open);

  // A panel that shuts must not take the keyboard with it.
  useLayoutEffect(() => {
    if (!open && element.current?.contains(document.activeElement)) focusMainPanel();
  }, [open]);

  useEffect(() => {
    const panel = handle.current;
    const group = element.current?.parentElement;
    if (!panel || !group) return;
    const mustCollapse = wasOpen.current && !open;
    wasOpen.current = open;
    // One that is new is shut already, and the group doesn't know it yet.
    if (mustCollapse) panel.collapse();
    if (!open) return;
    // Called once at the start, and again whenever the window has more room or less.
    const observer = new ResizeObserver(() => {
      panel.resize(`${storedSize(sizeName, defaultSize)}%`);
      // The share that it had of a large window may be too little of a small one.
      if (panel.isCollapsed()) panel.resize(minSize);
    });
    observer.observe(group);
    return () => observer.disconnect();
  }, [open, sizeName, defaultSize, minSize]);

  return (
    <Panel
      id={id}
      elementRef={element}
      panelRef={handle}
      collapsible
      collapsedSize="0%"
      defaultSize={`${initialSize}%`}
      minSize={minSize}
      inert={!open}
    >
      <Later isShown={open}>{children}</Later>
    </Panel>
  );
}

/**
 * A main part with a panel beside it that can be resized and shut. Reopened, the panel has its last size again.
 * The main part stays mounted whatever becomes of the panel.
 */
export function SplitPanel({
  id,
  label,
  sizeName = id,
  orientation,
  place,
  open,
  onOpenChange,
  panel,
  defaultSize,
  minSize,
  mainMinSize,
  children,
}: SplitPanelProps): ReactNode {
  const panelId = `${id}-panel`;
  const side = panel && (
    <SidePanel
      key="panel"
      id={panelId}
      sizeName={sizeName}
      open={open}
      defaultSize={defaultSize}
      minSize={minSize}
    >
      {panel}
    </SidePanel>
  );
  const handle = panel && (
    <PanelResizeHandle
      key="handle"
      label={label}
      orientation={orientation === 'horizontal' ? 'vertical' : 'horizontal'}
      isAtEdge={!open}
    />
  );
  return (
    <Group
      id={id}
      orientation={orientation}
      // The line at the edge is a pixel too wide, and the focus would scroll all panels there.
      style={{ overflow: 'clip' }}
      onLayoutChanged={(layout, { isUserInteraction }) => {
        const size = layout[panelId];
        if (!isUserInteraction || size === undefined) return;
        if (size > 0) writeStored(storageKey(sizeName), String(size));
        if (size > 0 !== open) onOpenChange(size > 0);
      }}
    >
      {place === 'before' && [side, handle]}
      <Panel key="main" id={`${id}-main`} minSize={mainMinSize}>
        {children}
      </Panel>
      {place === 'after' && [handle, side]}
    </Group>
  );
}
