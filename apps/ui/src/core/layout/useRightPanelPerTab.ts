import { useEffect, useLayoutEffect, useRef } from 'react';
import { restorePanelStateOfTab, savePanelStateForTab } from '../panels/panelStates';
import { useIsResponsePanelOpen, useIsTerminalPanelOpen } from '../panels/responsePanelPosition';
import { useSidebarTabs } from '../sidebar/useSidebarTabs';
import { useActiveTab } from '../tabs/usePanelTabs';

/** Each tab of the main panel has the response panel as it was left there. */
export function useRightPanelPerTab(): void {
  const tab = useActiveTab('main');
  const shown = useRef<string>(undefined);
  const [id, type] = [tab?.id, tab?.type];
  useLayoutEffect(() => {
    if (shown.current === id) return;
    if (shown.current) savePanelStateForTab(shown.current);
    shown.current = id;
    restorePanelStateOfTab({ id, type });
  }, [id, type]);

  // The window may go at any time, and the tab is not left then.
  const isOpen = useIsResponsePanelOpen();
  const isTerminalOpen = useIsTerminalPanelOpen();
  const sidebarTabId = useSidebarTabs('right').data?.activeTabId;
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what is saved.
  useEffect(() => {
    if (shown.current) savePanelStateForTab(shown.current);
  }, [isOpen, isTerminalOpen, sidebarTabId]);
}
