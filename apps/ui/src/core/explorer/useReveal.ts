import { useEffect } from 'react';
import { useRevealStore } from '../sidebar/useRevealStore';
import { openFoldersAbove } from './folders';
import { useExplorerStore } from './useExplorerStore';

/** Opens the folders above a file that was asked for, once it is the active document, and scrolls to it. */
export function useReveal(activeFile: string | null): void {
  const path = useRevealStore((store) => store.pendingRevealPath);
  const root = useExplorerStore((store) => store.root?.path);
  useEffect(() => {
    if (!path || !root || path !== activeFile) return;
    let isCurrent = true;
    void openFoldersAbove(path).then(() => {
      if (!isCurrent) return;
      useExplorerStore.setState({ scrollTo: path });
      useRevealStore.getState().clearReveal();
    });
    return () => {
      isCurrent = false;
    };
  }, [path, root, activeFile]);
}
