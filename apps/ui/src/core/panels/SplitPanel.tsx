import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Group, Panel, type PanelImperativeHandle } from 'react-resizable-panels';
import { readStoredJson, writeStored } from '../storage';
import { PanelResizeHandle } from './PanelResizeHandle';

interface SplitPanelProps {
  /** Its size is kept under this name. */
  id: string;
  orientation: 'horizontal' | 'vertical';
  /** On which side of the main part the panel lies. */
  place: 'before' | 'after';
  open: boolean;
  /** The user dragged it shut or open. */
  onOpenChange: (open: boolean) => void;
  panel: ReactNode;
  /** Percent, while the user hasn't chosen a size. */
  defaultSize: number;
  /** Pixels as a number, anything else as a text with its unit. */
  minSize: number | string;
  mainMinSize: number | string;
  children: ReactNode;
}

const storageKey = (id: string) => `pelmor:panel-size:${id}`;

function storedSize(id: string, defaultSize: number): number {
  const size = readStoredJson(storageKey(id));
  return typeof size === 'number' && size > 0 && size < 100 ? size : defaultSize;
}

/** A main part with a panel beside it that can be resized and shut. Reopened, it has its last size again. */
export function SplitPanel(properties: SplitPanelProps): ReactNode {
  const { id, orientation, place, open, onOpenChange, defaultSize, minSize, mainMinSize } = properties;
  const handle = useRef<PanelImperativeHandle>(null);
  const [initialSize] = useState(() => (open ? storedSize(id, defaultSize) : 0));
  const panelId = `${id}-panel`;

  useEffect(() => {
    if (handle.current?.isCollapsed() !== open) return;
    if (open) handle.current.resize(`${storedSize(id, defaultSize)}%`);
    else handle.current.collapse();
  }, [open, id, defaultSize]);

  const panel = (
    <Panel
      key="panel"
      id={panelId}
      panelRef={handle}
      collapsible
      collapsedSize="0%"
      defaultSize={`${initialSize}%`}
      minSize={minSize}
      inert={!open}
    >
      {properties.panel}
    </Panel>
  );
  const separator = (
    <PanelResizeHandle
      key="handle"
      orientation={orientation === 'horizontal' ? 'vertical' : 'horizontal'}
      isAtEdge={!open}
    />
  );
  return (
    <Group
      id={id}
      orientation={orientation}
      onLayoutChanged={(layout, { isUserInteraction }) => {
        const size = layout[panelId];
        if (!isUserInteraction || size === undefined) return;
        if (size > 0) writeStored(storageKey(id), String(size));
        onOpenChange(size > 0);
      }}
    >
      {place === 'before' && [panel, separator]}
      <Panel key="main" id={`${id}-main`} minSize={mainMinSize}>
        {properties.children}
      </Panel>
      {place === 'after' && [separator, panel]}
    </Group>
  );
}
