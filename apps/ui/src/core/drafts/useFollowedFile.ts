import { useEffect } from 'react';
import { followFile, takeFile } from './followFiles';
import { useEditorStore } from './useEditorStore';

/** For the editor of a tab: looks at its file when asked to, and whenever the user comes back to it. */
export function useFollowedFile(tabId: string, source: string | null, isActive: boolean): void {
  useEffect(() => {
    const store = useEditorStore.getState();
    store.registerReload(tabId, () => followFile({ id: tabId, source }));
    store.registerForceReload(tabId, () => takeFile({ id: tabId, source }));
    return () => {
      store.unregisterReload(tabId);
      store.unregisterForceReload(tabId);
    };
  }, [tabId, source]);
  useEffect(() => {
    if (!isActive) return;
    const follow = () => void followFile({ id: tabId, source });
    follow();
    window.addEventListener('focus', follow);
    return () => window.removeEventListener('focus', follow);
  }, [isActive, tabId, source]);
}
