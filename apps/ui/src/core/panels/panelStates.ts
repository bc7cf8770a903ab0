import type { SidebarId, SidebarTab } from '@pelmor/contract';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { activateSidebarTab } from '../sidebar/useSidebarTabs';
import { readStoredJson, writeStored } from '../storage';
import {
  getResponsePanelPosition,
  isResponsePanelOpen,
  isTerminalPanelOpen,
  setResponsePanelOpen,
} from './responsePanelPosition';

/** How the response panel looked when a tab was left. */
export interface PanelTabViewState {
  tabId: string;
  rightPanelOpen: boolean;
  /** The active tab of the right sidebar. */
  activeSidebarTabId?: string;
}

const STORAGE_KEY = 'panelStates';

type SidebarTabList = { tabs: SidebarTab[]; activeTabId: string | null };
const cachedSidebar = (side: SidebarId) =>
  getQueryClient().getQueryData<SidebarTabList>(cacheKeys.sidebarTabs(side));

function readStates(): PanelTabViewState[] {
  const states = readStoredJson(STORAGE_KEY);
  return Array.isArray(states) ? states : [];
}

/** At the bottom, responses take the place of the terminals, where the user may be at work. */
const areTerminalsInTheirPlace = (): boolean =>
  getResponsePanelPosition() === 'bottom' && isTerminalPanelOpen();

export function forgetPanelStateOfTab(tabId: string): void {
  writeStored(STORAGE_KEY, JSON.stringify(readStates().filter((state) => state.tabId !== tabId)));
}

export function savePanelStateForTab(tabId: string): void {
  if (areTerminalsInTheirPlace()) return;
  const state: PanelTabViewState = {
    tabId,
    rightPanelOpen: isResponsePanelOpen(),
    activeSidebarTabId: cachedSidebar('right')?.activeTabId ?? undefined,
  };
  const others = readStates().filter((other) => other.tabId !== tabId);
  writeStored(STORAGE_KEY, JSON.stringify([...others, state]));
}

/** Brings the response panel back as it was for this tab. Without a tab, there is no response either. */
export function restorePanelStateOfTab({ id, type }: { id?: string; type?: string }): void {
  const state = type === 'settings' ? undefined : readStates().find(({ tabId }) => tabId === id);
  const sidebar = cachedSidebar('right');
  const view = sidebar?.tabs.find((tab) => tab.id === sidebar.activeTabId);
  // Other screens have no response, but the user may work in another view there, such as the git panel.
  if (!state && type !== 'settings' && type !== 'document' && view?.type !== 'responsePanel') return;
  const isOpen = state?.rightPanelOpen ?? false;
  if (!areTerminalsInTheirPlace()) setResponsePanelOpen(isOpen);
  const tabId = state?.activeSidebarTabId;
  if (tabId && sidebar?.activeTabId !== tabId && sidebar?.tabs.some((tab) => tab.id === tabId)) {
    void activateSidebarTab({ sidebarId: 'right', tabId });
  }
}
