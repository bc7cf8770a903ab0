import { useEffect, useRef } from 'react';
import { cachedPanelTabs } from '../cache/cachedTabs';
import { focusTabContent } from '../focus/useTabFocusStore';
import { usePanelStore } from '../panels/usePanelStore';
import { useAppState } from '../project/useAppState';
import { readStoredJson, writeStored } from '../storage';
import { usePanelTabs } from '../tabs/usePanelTabs';

const storageKey = (project: string) => `pelmor:bottom-panel-open:${project}`;

/** Opens the bottom panel of a project as it was left, or when it has a tab to show. */
export function useBottomPanelPerProject(): void {
  const { data: appState } = useAppState();
  const { data: tabs, isFetching } = usePanelTabs('bottom');
  const isOpen = usePanelStore((store) => store.bottomPanelOpen);
  const project = appState?.activeDirectory ?? null;
  /** The project whose state the panel shows; until then, its present state isn't the project's. */
  const restored = useRef<string | null | undefined>(undefined);

  useEffect(() => {
    if (!tabs || isFetching || restored.current === project) return;
    restored.current = project;
    const stored = project && readStoredJson(storageKey(project));
    const wanted = typeof stored === 'boolean' ? stored : tabs.activeTabId !== null;
    usePanelStore.setState({ bottomPanelOpen: wanted });
    // Unasked, it leaves the keyboard to a document.
    if (wanted && !cachedPanelTabs('main').activeTabId) focusTabContent(tabs.activeTabId);
  }, [project, tabs, isFetching]);

  useEffect(() => {
    if (project && restored.current === project) writeStored(storageKey(project), String(isOpen));
  }, [project, isOpen]);
}
