/*
 * Draws a button whose menu lists the tabs of one panel, each with its icon, title, folder where
 * needed, and marks for unsaved and active. The component keeps no tab state of its own: the
 * caller supplies the tabs and their marks, and choosing an entry hands the tab to `showTabOf`. On
 * opening, focus moves to the active entry, which scrolls it into view.
 */
import type { PanelTab } from '@pelmor/contract';
import { ChevronDown } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import type { ReactNode } from 'react';
import type { PanelId } from '../cache/cachedTabs';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { menuClasses } from '../elements/menuClasses';
import { Tip } from '../elements/Tip';
import { useMenuFocusReturn } from '../focus/useMenuFocusReturn';
import { UnsavedDot } from './EditorTab';
import { getTabTitle } from './getTabTitle';
import { getTabIcon } from './TabIcon';
import { showTabOf } from './tabActions';

interface AllTabsListProps {
  panelId: PanelId;
  tabs: PanelTab[];
  /** By tab id, for titles that stand here more than once. */
  folders: Map<string, string>;
  /**
   * With null no entry is marked, and the search for one to focus finds nothing.
   */
  activeTabId: string | null;
  /**
   * Asked for each tab at each render, even while the menu is closed, because the items are
   * created before Radix decides whether to show them.
   */
  isUnsaved: (tab: PanelTab) => boolean;
}

/** A long list opens at the active tab. */
function startAtActive(list: HTMLElement | null): void {
  // One frame later the menu has its size, and has set its own focus.
  if (list) requestAnimationFrame(() => list.querySelector<HTMLElement>('[aria-current]')?.focus());
}

/** Every tab of a bar, also those that it has no room for. */
export function AllTabsList({ panelId, tabs, folders, activeTabId, isUnsaved }: AllTabsListProps): ReactNode {
  // Has two halves, one for the trigger and one for the content, and both are spread below.
  const focusReturn = useMenuFocusReturn();
  // With `modal={false}` the rest of the page stays usable while the menu is open. `aria-current`
  // falls back to `undefined` because React would write `false` out as an attribute, and
  // `[aria-current]` in `startAtActive` would then match the first entry instead of the active
  // one.
  return (
    <DropdownMenu.Root modal={false}>
      <Tip label="All Tabs" side="bottom" align="end">
        <DropdownMenu.Trigger asChild {...focusReturn.trigger}>
          <IconButton label="All Tabs" className="ml-1 data-[state=open]:bg-active">
            <ChevronDown size={14} />
          </IconButton>
        </DropdownMenu.Trigger>
      </Tip>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          {...focusReturn.content}
          ref={startAtActive}
          align="end"
          sideOffset={4}
          collisionPadding={6}
          className={classes(
            menuClasses.panel,
            'max-h-(--radix-dropdown-menu-content-available-height) max-w-[min(40rem,var(--radix-dropdown-menu-content-available-width))]',
          )}
        >
          {tabs.map((tab) => (
            <DropdownMenu.Item
              key={tab.id}
              className={menuClasses.row}
              aria-current={tab.id === activeTabId || undefined}
              title={tab.source ?? undefined}
              onSelect={() => void showTabOf(panelId, tab)}
            >
              {getTabIcon(tab)}
              <span className={classes('truncate', tab.pending && 'italic')}>{getTabTitle(tab)}</span>
              {folders.has(tab.id) && (
                <span className="truncate text-xs text-text-muted">{folders.get(tab.id)}</span>
              )}
              {isUnsaved(tab) && <UnsavedDot />}
              {tab.id === activeTabId && (
                <span className="ml-auto size-1.5 shrink-0 rounded-full bg-text" title="Active" />
              )}
            </DropdownMenu.Item>
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
