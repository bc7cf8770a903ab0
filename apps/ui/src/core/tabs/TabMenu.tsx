/*
 * Wraps the bar in one context menu that serves all its tabs. A right click is traced from the
 * clicked element to the tab around it, whose id goes into state; the render that follows looks
 * the tab up and builds the items for it. The lists to its left and right come from its place in
 * the bar and decide which closing items are enabled. Items of plugins come last and receive the
 * same tab.
 */
import type { PanelTab, ShortcutName } from '@pelmor/contract';
import { ContextMenu } from 'radix-ui';
import { type ReactElement, type ReactNode, useState } from 'react';
import { type ContextMenuItem, getContextMenuItems } from '../../plugins/usePluginStore';
import type { PanelId } from '../cache/cachedTabs';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { ErrorBoundary } from '../elements/ErrorBoundary';
import { KeyCombo } from '../elements/KeyCombo';
import { menuClasses } from '../elements/menuClasses';
import { useMenuFocusReturn } from '../focus/useMenuFocusReturn';
import { duplicateTab, reloadTabContent } from './panelTabs';
import { closePanelTab, closePanelTabs } from './tabActions';
import { tabTypes } from './tabTypes';

interface TabMenuProps {
  panelId: PanelId;
  tabs: PanelTab[];
  /** The bar, whose tabs say in `data-tab` which they are. */
  children: ReactElement;
}

interface ItemProps {
  label: string;
  shortcut?: ShortcutName;
  icon?: ContextMenuItem['icon'];
  disabled?: boolean;
  /**
   * May return a promise. Item drops the result, so a failure has to be dealt with by the action
   * itself.
   */
  onSelect: () => unknown;
}

/**
 * An icon may come from a plugin, so it is drawn inside an error boundary: if it throws, the item
 * keeps its label and still works.
 */
function Item({ label, shortcut, icon: Icon, disabled, onSelect }: ItemProps): ReactNode {
  return (
    <ContextMenu.Item className={menuClasses.row} disabled={disabled} onSelect={() => void onSelect()}>
      {Icon && (
        <ErrorBoundary fallback={null}>
          <Icon size={14} />
        </ErrorBoundary>
      )}
      {label}
      {shortcut && <KeyCombo keys={shortcutLabel(shortcut)} size="sm" className="ml-auto pl-6" />}
    </ContextMenu.Item>
  );
}

/** The menu of the tab under the pointer, or of the one with the focus. */
export function TabMenu({ panelId, tabs, children }: TabMenuProps): ReactNode {
  // Only the id is kept. The tab is looked up at each render, so the items act on its present
  // data, and the menu's content goes away if the tab is closed meanwhile.
  const [tabId, setTabId] = useState<string | null>(null);
  const focusReturn = useMenuFocusReturn();
  // This is -1 when no tab was chosen or the chosen one is gone. The tab is then undefined, and no
  // content is drawn.
  const place = tabs.findIndex(({ id }) => id === tabId);
  const tab = tabs[place];
  // Returns a handler rather than closing at once, since it is called while the menu renders.
  const close = (some: PanelTab[]) => () => closePanelTabs(panelId, some);
  // With tabs a, b, c, d and b chosen, place is 1, before is [a] and after is [c, d]. Without the
  // lower bound, a place of -1 would make the first slice return all but the last tab.
  const [before, after] = [tabs.slice(0, Math.max(place, 0)), tabs.slice(place + 1)];
  const pluginItems = tab ? getContextMenuItems('tab', tab) : [];

  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger
        asChild
        {...focusReturn.trigger}
        onContextMenu={(event) => {
          // The target is often an icon or a span inside the tab, so the search goes up to the
          // nearest element that carries an id.
          const found = event.target instanceof Element && event.target.closest('[data-tab]');
          setTabId(found ? found.getAttribute('data-tab') : null);
          // On the bar's empty part no menu should open. Radix skips its own handler once the
          // default is prevented, and the browser's menu stays away as well.
          if (!found) event.preventDefault();
        }}
      >
        {children}
      </ContextMenu.Trigger>
      <ContextMenu.Portal>
        {tab && (
          <ContextMenu.Content {...focusReturn.content} className={menuClasses.panel} collisionPadding={6}>
            <Item label="Close Tab" shortcut="CloseTab" onSelect={() => closePanelTab(panelId, tab.id)} />
            <Item
              label="Duplicate Tab"
              disabled={!tabTypes[tab.type].canBeDuplicated}
              onSelect={() => duplicateTab({ panelId, tabId: tab.id })}
            />
            <Item label="Close All" onSelect={close(tabs)} />
            <Item label="Close Others" disabled={tabs.length === 1} onSelect={close([...before, ...after])} />
            <Item label="Close Tabs to Left" disabled={before.length === 0} onSelect={close(before)} />
            <Item label="Close Tabs to Right" disabled={after.length === 0} onSelect={close(after)} />
            <ContextMenu.Separator className={menuClasses.separator} />
            <Item
              label="Reload Tab"
              shortcut="ReloadTab"
              onSelect={() => reloadTabContent({ panelId, tabId: tab.id, source: tab.source })}
            />
            {pluginItems.map(({ id, label, icon, action }) => (
              <Item key={id} label={label} icon={icon} onSelect={() => action(tab)} />
            ))}
          </ContextMenu.Content>
        )}
      </ContextMenu.Portal>
    </ContextMenu.Root>
  );
}
