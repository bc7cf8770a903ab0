/*
 * Answers the sidebar requests of a page from the app state of the window that its event belongs
 * to. The handlers change that state in place and then have windowManager save it under the
 * window's id, so a change holds in memory before the save has ended. An active tab id may be
 * null, and the code that removes tabs keeps it from naming a removed one.
 */
import { randomUUID } from 'node:crypto';
import { type SidebarId, type SidebarTabType, sidebarChannels, type WindowAppState } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { visibleSidebarTabs } from '../windows/layout';
import { getAppState, windowManager } from '../windows/windowManager';

export function registerSidebarHandlers(): void {
  registerChannels(sidebarChannels, {
    'sidebar:getTabs': (event, sidebarId) => {
      const state = getAppState(event);
      return {
        tabs: visibleSidebarTabs(state, sidebarId),
        activeTabId: state.sidebars[sidebarId].activeTabId,
      };
    },
    'sidebar:activateTab': async (event, sidebarId, tabId) => {
      const { id, sidebars } = getAppState(event);
      sidebars[sidebarId].activeTabId = tabId;
      await windowManager.saveWindowState(id);
      return { sidebarId, tabId };
    },
    'sidebar:registerSidebarTab': async (event, sidebarId, { id: key, extensionId }) => {
      const { id, sidebars } = getAppState(event);
      const sidebar = sidebars[sidebarId];
      const existing = sidebar.tabs.find(({ meta }) => meta?.customTabKey === key);
      // A custom tab is known by its key, not its id: registering the same key again yields the
      // first tab's id, and nothing is added or saved.
      if (existing) return { sidebarId, tabId: existing.id, alreadyExists: true };
      const tabId = randomUUID();
      sidebar.tabs.push({ id: tabId, type: 'custom', meta: { extensionId, customTabKey: key } });
      // The new tab becomes active only where none was; otherwise the user's choice stays.
      sidebar.activeTabId ??= tabId;
      await windowManager.saveWindowState(id);
      return { sidebarId, tabId };
    },
    'sidebar:setHistoryEnabled': async (event, enabled) => {
      let state: WindowAppState;
      try {
        state = getAppState(event);
      } catch {
        return { success: false };
      }
      // Kept as text because setShown changes the same objects in place, so comparing references
      // would show no difference.
      const before = JSON.stringify(state.sidebars);
      setShown(state, 'left', 'globalHistory', enabled);
      setShown(state, 'right', 'history', enabled);
      // Every page says so when it starts; an unchanged state isn't written again.
      if (JSON.stringify(state.sidebars) !== before) await windowManager.saveWindowState(state.id);
      return { success: true };
    },
  });
}

function setShown(state: WindowAppState, sidebarId: SidebarId, type: SidebarTabType, shown: boolean): void {
  const sidebar = state.sidebars[sidebarId];
  const isShown = sidebar.tabs.some((tab) => tab.type === type);
  if (shown && !isShown) sidebar.tabs.push({ id: randomUUID(), type });
  if (shown || !isShown) return;
  sidebar.tabs = sidebar.tabs.filter((tab) => tab.type !== type);
  // With tabs A and B and A active, removing A makes B active; removing the last tab leaves null.
  if (!sidebar.tabs.some(({ id }) => id === sidebar.activeTabId)) {
    sidebar.activeTabId = sidebar.tabs[0]?.id ?? null;
  }
}
