import { useEffect, useLayoutEffect, useRef } from 'react';
import { restorePanelStateOfTab, savePanelStateForTab } from '../panels/panelStates';
import { useIsResponsePanelOpen } from '../panels/responsePanelPosition';
import { useSidebarTabs } from '../sidebar/useSidebarTabs';
import { useActiveTab } from '../tabs/usePanelTabs';

/** Each tab of the main panel has the response panel as it was left there. */
export function useRightPanelPerTab(): void {
  const tab = useActiveTab('main');
  const shown = useRef<string | null>(null);
  const [id, type] = [tab?.id, tab?.type];
  useLayoutEffect(() => {
    if (!id || !type || shown.current === id) return;
    if (shown.current) savePanelStateForTab(shown.current);
    shown.current = id;
    restorePanelStateOfTab({ id, type });
  }, [id, type]);

  // The window may go at any time, and the tab is not left then.
  const isOpen = useIsResponsePanelOpen();
  const sidebarTabId = useSidebarTabs('right').data?.activeTabId;
  // biome-ignore lint/correctness/useExhaustiveDependencies: these two are what is saved.
  useEffect(() => {
    if (shown.current) savePanelStateForTab(shown.current);
  }, [isOpen, sidebarTabId]);
}
