import type { ReactNode } from 'react';
import type { PanelId } from '../cache/cachedTabs';
import { classes } from '../elements/classes';
import type { TabScreenProps } from '../tabs/tabTypes';
import { usePanelTabs } from '../tabs/usePanelTabs';
import { TerminalView } from './TerminalView';

/** The views of all terminals of a panel. Those behind stay mounted, and go on drawing their output. */
export function TerminalTabsHost({ panelId, tab }: TabScreenProps): ReactNode {
  const tabs = usePanelTabs(panelId).data?.tabs?.filter(({ type }) => type === 'terminal') ?? [];
  return tabs.map(({ id, meta }) => (
    <div key={id} inert={id !== tab.id} className={classes('absolute inset-0', id !== tab.id && 'invisible')}>
      <TerminalView panelId={panelId as PanelId} tabId={id} shell={meta?.shell} />
    </div>
  ));
}
