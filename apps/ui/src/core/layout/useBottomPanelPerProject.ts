import { useEffect, useRef } from 'react';
import { cachedActiveTab } from '../cache/cachedTabs';
import { onceTypingPauses } from '../focus/rememberPlace';
import { focusTabContent } from '../focus/useTabFocusStore';
import { restorePanelStateOfTab } from '../panels/panelStates';
import { isTerminalPanelOpen, useIsTerminalPanelOpen } from '../panels/responsePanelPosition';
import { usePanelStore } from '../panels/usePanelStore';
import { useAppState } from '../project/useAppState';
import { readStoredJson, writeStored } from '../storage';
import { usePanelTabs } from '../tabs/usePanelTabs';

const storageKey = (project: string) => `pelmor:bottom-panel-open:${project}`;

/** Opens the terminals of a project as they were left, or when it has one to show. */
export function useBottomPanelPerProject(): void {
  const { data: appState } = useAppState();
  const { data: tabs, isFetching } = usePanelTabs('bottom');
  const { data: documents } = usePanelTabs('main');
  const areKnown = !isFetching && tabs && !tabs.isOutgoing && documents && !documents.isOutgoing;
  const isOpen = useIsTerminalPanelOpen();
  const project = appState?.activeDirectory ?? null;
  /** The project whose state the panel shows; until then, its present state isn't the project's. */
  const restored = useRef<string | null | undefined>(undefined);

  useEffect(() => {
    if (!areKnown || restored.current === project) return;
    restored.current = project;
    const wasClosed = project !== null && readStoredJson(storageKey(project)) === false;
    const wanted = tabs.activeTabId !== null && !wasClosed;
    if (wanted) usePanelStore.setState({ bottomPanelOpen: true, bottomActiveView: 'terminal' });
    else if (isTerminalPanelOpen()) {
      usePanelStore.getState().closeBottomPanel();
      // Its responses may belong there, and couldn't show while the last project's terminals did.
      restorePanelStateOfTab(cachedActiveTab('main') ?? {});
    }
    // Unasked, it leaves the keyboard to a document.
    if (wanted && !documents.activeTabId) onceTypingPauses(() => focusTabContent(tabs.activeTabId));
  }, [project, tabs, documents, areKnown]);

  useEffect(() => {
    if (project && restored.current === project) writeStored(storageKey(project), String(isOpen));
  }, [project, isOpen]);
}
