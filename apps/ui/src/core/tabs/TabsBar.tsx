import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from '../elements/classes';
import { getTabTitle } from './getTabTitle';
import { activateTab, closeTab } from './panelTabs';
import { tabTypes } from './tabTypes';
import { usePanelTabs } from './usePanelTabs';

/** A panel's tabs. */
export function TabsBar({ panel }: { panel: 'main' | 'bottom' }): ReactNode {
  const { data } = usePanelTabs(panel);
  return (
    <div role="tablist" className="flex h-8 min-w-0 flex-1 overflow-x-auto [scrollbar-width:none]">
      {data?.tabs?.map((tab) => {
        const isActive = tab.id === data.activeTabId;
        const { icon: Icon } = tabTypes[tab.type];
        return (
          <div
            key={tab.id}
            className={classes(
              'group flex max-w-56 shrink-0 items-center gap-1.5 border-r border-border pr-1 pl-3',
              isActive ? 'bg-bg shadow-[inset_0_1px_var(--accent)]' : 'text-text-muted hover:text-text',
            )}
          >
            <button
              type="button"
              role="tab"
              aria-selected={isActive}
              className="flex h-full min-w-0 items-center gap-1.5"
              onClick={() => void activateTab({ panelId: panel, tabId: tab.id })}
            >
              <Icon size={14} className="shrink-0" />
              <span className={classes('truncate', tab.pending && 'italic')}>{getTabTitle(tab)}</span>
            </button>
            <button
              type="button"
              aria-label={`Close ${getTabTitle(tab)}`}
              className="flex size-5 items-center justify-center rounded opacity-0 group-hover:opacity-100 hover:bg-hover focus-visible:opacity-100"
              onClick={() => void closeTab({ panelId: panel, tabId: tab.id })}
            >
              <X size={13} />
            </button>
          </div>
        );
      })}
    </div>
  );
}
