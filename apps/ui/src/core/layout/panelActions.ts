/*
 * Opens, closes and switches the bottom panel, and flips the response panel. The panel store holds
 * what is open and which view shows, while the tabs come from the query cache. Terminals are shown
 * in two steps: first the panel opens on their view, then a tab is shown or made.
 */
import { cachedPanelTabs, type PanelTabList } from '../cache/cachedTabs';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { rememberPlace } from '../focus/rememberPlace';
import { focusTabContent } from '../focus/useTabFocusStore';
import {
  getResponsePanelPosition,
  isResponsePanelOpen,
  isTerminalPanelOpen,
  setResponsePanelOpen,
} from '../panels/responsePanelPosition';
import { usePanelStore } from '../panels/usePanelStore';
import { newTerminalTab } from '../tabs/panelTabs';
import { showTabOf } from '../tabs/tabActions';

/** Opens the bottom panel on what it showed last. Where only terminals live there, it has at least one. */
export async function showBottomPanel(): Promise<void> {
  usePanelStore.getState().openBottomPanel();
  // A list that isn't cached yet gives `undefined === 0`, which is false, so an unknown panel
  // doesn't count as empty and gets no extra terminal.
  const isEmpty =
    getQueryClient().getQueryData<PanelTabList>(cacheKeys.panelTabs('bottom'))?.tabs?.length === 0;
  const hasOnlyTerminals = getResponsePanelPosition() === 'right';
  if (hasOnlyTerminals && isEmpty) await newTerminalTab(rememberPlace());
  else if (hasOnlyTerminals || usePanelStore.getState().bottomActiveView === 'terminal')
    focusTabContent(cachedPanelTabs('bottom').activeTabId);
}

/** Opens the bottom panel on its terminals, making one when there is none, or closes it. */
export async function toggleTerminal(): Promise<void> {
  const panels = usePanelStore.getState();
  if (isTerminalPanelOpen()) {
    // The mark that the terminal opened the panel is cleared on closing and set again before the
    // next opening.
    panels.setBottomOpenedByTerminal(false);
    panels.closeBottomPanel();
    return;
  }
  panels.setBottomOpenedByTerminal(true);
  await showTerminalView();
}

export function openTerminalPanel(): void {
  const panels = usePanelStore.getState();
  panels.setBottomActiveView('terminal');
  panels.openBottomPanel();
}

export async function showTerminalView(): Promise<void> {
  openTerminalPanel();
  const { tabs, activeTabId } = cachedPanelTabs('bottom');
  // An active id that is null or matches no tab falls back to the first tab; an empty list leaves
  // `shown` undefined, and a terminal is made.
  const shown = tabs.find(({ id }) => id === activeTabId) ?? tabs[0];
  if (shown) await showTabOf('bottom', shown);
  else await newTerminalTab(rememberPlace());
}

export const toggleResponsePanel = (): void => setResponsePanelOpen(!isResponsePanelOpen());
