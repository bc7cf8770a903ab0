import { useEffect, useEffectEvent } from 'react';
import type { TabDrafts } from '../drafts/tabDrafts';
import { savePendingSettings } from '../settings/settingsStore';

const fields = new Set<() => unknown>();

/** For a field that saves when it is left. A key may close its tab or the window, and then it never blurs. */
export function useSavedWhenLeft(leave: () => unknown): void {
  const leaveNow = useEffectEvent(leave);
  useEffect(() => {
    const leaveField = () => leaveNow();
    fields.add(leaveField);
    return () => {
      fields.delete(leaveField);
      leaveNow();
    };
  }, []);
}

async function saveTyped(): Promise<void> {
  await Promise.all([...fields].map((leave) => leave()));
  await savePendingSettings();
}

/** Nothing is asked about: a change that can't be saved has been reported, and the stored value is back. */
export const settingsDrafts: TabDrafts = {
  has: () => false,
  flush: saveTyped,
  save: () => saveTyped().then(() => 'saved'),
};
