import { useLayoutEffect, useRef } from 'react';
import { useActiveTab } from '../tabs/usePanelTabs';
import { restorePanelStateOfTab, savePanelStateForTab } from './panelStates';

/** Each tab of the main panel has the right panel as it was left there. */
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
}
