/*
 * Draws a side's tabs as a row or column of icon buttons, and on the left adds a search button
 * after the first tab. The shown tabs, the active id and the search state come from
 * useShownSidebarTabs. A click first goes through the panel, if the bar has one, which may use it
 * up by shutting; otherwise it activates a tab and updates the search state. The search counts as
 * part of the first left tab, so the two buttons share one tab id.
 */
import type { SidebarId } from '@pelmor/contract';
import { Search } from 'lucide-react';
import { Fragment, type ReactNode } from 'react';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { classes } from '../elements/classes';
import { KeyCombo } from '../elements/KeyCombo';
import { moveFocusInTabList } from '../elements/moveFocusInTabList';
import { Tip } from '../elements/Tip';
import { useSearchPanelStore } from '../find-bar/useSearchPanelStore';
import { SidebarTabsPositionMenu } from './SidebarTabsPositionMenu';
import { useShownSidebarTabs } from './useShownSidebarTabs';
import { activateSidebarTab } from './useSidebarTabs';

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

interface BarButtonProps {
  title: string;
  tip?: ReactNode;
  icon: ReactNode;
  vertical?: boolean;
  isActive: boolean;
  /**
   * Keeps the button reachable with the Tab key although it isn't active.
   */
  isFirstStop: boolean;
  onClick: () => void;
}

/**
 * Only the active button or the first stop is in the Tab order; the others have tabIndex -1 and
 * rely on the tab list's key handler.
 */
function BarButton({ title, tip, icon, vertical, isActive, isFirstStop, onClick }: BarButtonProps) {
  return (
    <Tip label={tip ?? title} side={vertical ? 'right' : 'bottom'}>
      <button
        type="button"
        role="tab"
        aria-label={title}
        aria-selected={isActive}
        tabIndex={isActive || isFirstStop ? 0 : -1}
        onClick={onClick}
        className={classes(
          'relative flex items-center justify-center rounded hover:bg-hover hover:text-text',
          vertical ? 'size-8' : 'h-6 w-7',
          isActive ? 'bg-active text-accent hover:text-accent' : 'text-text-muted',
        )}
      >
        {icon}
      </button>
    </Tip>
  );
}

const searchTip = (
  <span className="flex items-center gap-2">
    Search <KeyCombo keys={shortcutLabel('FindInFiles')} size="sm" />
  </span>
);

/** The icons of a side's tabs. A second click on the active one shuts the panel that the bar drives. */
export function SidebarTabBar(properties: SidebarTabBarProps): ReactNode {
  const { side, vertical, forceInactive = false, panel, onTabClick } = properties;
  const { tabs, activeTabId, showsSearch } = useShownSidebarTabs(side);
  // Only the setter is needed, so this doesn't subscribe; useShownSidebarTabs already follows the
  // search state.
  const { setIsSearching } = useSearchPanelStore.getState();
  const [first] = tabs;
  if (!first) return null;

  /** Whether a click on a tab goes on after the panel has had its part of it. */
  const passesPanel = (isActive: boolean): boolean => {
    // A shut panel is opened and the click goes on. An open one is shut by a click on the active
    // tab, and the click ends there; on another tab it stays open and the click goes on. `panel`
    // is this render's value, so `collapsed` below still means the state before the toggle.
    if (panel && (panel.collapsed || isActive)) panel.toggle();
    return !panel || panel.collapsed || !isActive;
  };
  const show = (tabId: string) => void activateSidebarTab({ sidebarId: side, tabId });
  const isSearchActive = !forceInactive && showsSearch;
  const clickSearch = () => {
    if (!passesPanel(isSearchActive)) return;
    // Opening a shut panel always leads to the search. Without a panel the button works as a
    // switch, so a second click goes back to the first tab's view.
    setIsSearching(panel?.collapsed || !showsSearch);
    // The search shows only while the first tab is the active one.
    show(first.tab.id);
  };

  // SidebarTabsPositionMenu finds the left bar by its data attribute to restore focus after a
  // move.
  const bar = (
    <div
      role="tablist"
      aria-label={side === 'left' ? 'Left panel' : 'Response panel'}
      data-sidebar-bar={side}
      aria-orientation={vertical ? 'vertical' : 'horizontal'}
      onKeyDown={moveFocusInTabList}
      className={classes(
        'flex shrink-0 items-center gap-0.5',
        vertical ? 'w-10 flex-col border-r border-border bg-panel py-1.5' : 'h-8 px-1.5',
      )}
    >
      {tabs.map(({ tab, title, icon }) => {
        // During a search the first tab is still the active id, but the search button is
        // highlighted in its place.
        const isActive = !forceInactive && !showsSearch && tab.id === activeTabId;
        // Only left tabs end the search; a click on the right side leaves it alone.
        const click = () => {
          if (!passesPanel(isActive)) return;
          onTabClick?.();
          show(tab.id);
          if (side === 'left') setIsSearching(false);
        };
        return (
          <Fragment key={tab.id}>
            <BarButton
              title={title}
              icon={icon(vertical ? 20 : 14)}
              vertical={vertical}
              isActive={isActive}
              isFirstStop={forceInactive && tab === first.tab}
              onClick={click}
            />
            {side === 'left' && tab === first.tab && (
              <BarButton
                title="Search"
                tip={searchTip}
                icon={<Search size={vertical ? 20 : 14} strokeWidth={vertical ? 1.5 : 2} />}
                vertical={vertical}
                isActive={isSearchActive}
                isFirstStop={false}
                onClick={clickSearch}
              />
            )}
          </Fragment>
        );
      })}
    </div>
  );
  return side === 'left' ? <SidebarTabsPositionMenu>{bar}</SidebarTabsPositionMenu> : bar;
}
