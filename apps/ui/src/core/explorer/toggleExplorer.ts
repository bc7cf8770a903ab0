import { toggleLeftPanel } from '../panels/leftPanel';
import { usePanelStore } from '../panels/usePanelStore';

export const TREE_ID = 'explorer-tree';

export function toggleExplorer(): void {
  toggleLeftPanel();
  // The tree can take the focus only once it is drawn.
  if (usePanelStore.getState().leftPanelOpen)
    requestAnimationFrame(() => document.getElementById(TREE_ID)?.focus());
}
