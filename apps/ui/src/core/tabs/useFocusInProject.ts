import { useEffect, useRef } from 'react';
import { focusMainPanel } from '../focus/focusMainPanel';
import { onceTypingPauses } from '../focus/rememberPlace';
import { useActiveProject } from '../project/useAppState';
import { usePanelTabs } from './usePanelTabs';

/** Whoever starts the application or goes to another project can type at once into what shows there. */
export function useFocusInProject(): void {
  const project = useActiveProject();
  const { data: tabs, isFetching } = usePanelTabs('main');
  const activeTabId = tabs?.activeTabId;
  const shown = useRef<string | null | undefined>(undefined);

  useEffect(() => {
    if (!tabs || tabs.isOutgoing || isFetching || shown.current === project) return;
    const isStart = shown.current === undefined;
    shown.current = project;
    // The rest of a sentence for the last project's text must not go into this one.
    onceTypingPauses(() => {
      // Without a document, the first look has nothing to type into.
      if (document.activeElement === document.body && !(isStart && !activeTabId)) focusMainPanel();
    });
  }, [project, tabs, activeTabId, isFetching]);

  // The project's tabs may come later than the project, to a panel that was empty.
  useEffect(() => {
    onceTypingPauses(() => {
      if (activeTabId && document.activeElement?.id === 'main-editor') focusMainPanel();
    });
  }, [activeTabId]);
}
