/*
 * Switches the explorer on or off in the left panel and moves the focus to the tree when the panel
 * ends up open.
 */
import { getQueryClient } from '../cache/queryClient';
import { useSearchPanelStore } from '../find-bar/useSearchPanelStore';
import { focusOnceShown } from '../focus/focusOnceShown';
import { rememberPlace } from '../focus/rememberPlace';
import { toggleLeftPanel } from '../panels/leftPanel';
import { showLeftView } from '../panels/showLeftView';
import { usePanelStore } from '../panels/usePanelStore';
import { sidebarTabsQuery } from '../sidebar/useSidebarTabs';

export const TREE_ID = 'explorer-tree';

/** Where the left panel holds another view, the explorer takes its place. */
export async function toggleExplorer(): Promise<void> {
  // Remembered before anything is awaited, so it stands for where the user was when the command
  // ran.
  const place = rememberPlace();
  const { tabs, activeTabId } = await getQueryClient().ensureQueryData(sidebarTabsQuery('left'));
  const { isSearching, setIsSearching } = useSearchPanelStore.getState();
  // An open search counts as another view: the explorer then replaces it instead of the panel
  // being toggled.
  if (!isSearching && tabs.find(({ id }) => id === activeTabId)?.type === 'fileExplorer') toggleLeftPanel();
  else {
    setIsSearching(false);
    await showLeftView('fileExplorer');
  }
  // Read afresh, because the toggle may just have closed the panel.
  if (usePanelStore.getState().leftPanelOpen) focusOnceShown(place, () => document.getElementById(TREE_ID));
}
