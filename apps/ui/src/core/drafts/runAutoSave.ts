import { cachedPanelTabs } from '../cache/cachedTabs';
import { saveTabById } from './saveDocumentTab';
import { useEditorStore } from './useEditorStore';

/** Without a delay, tabs that don't show are saved this long after the last change anywhere. */
const SWEEP_DELAY_MS = 1500;

const unsavedIds = (): string[] => Object.keys(useEditorStore.getState().unsaved);

let isOn = false;

/** The tabs that it will save soon. */
export const waitingForAutoSave = (): string[] => (isOn ? unsavedIds() : []);

/** Saves in the background: one file after the other, and never what has been saved or dropped meanwhile. */
function createSaver(): (ids: string[]) => void {
  const pending = new Set<string>();
  let isSaving = false;
  return async (ids) => {
    for (const id of ids) pending.add(id);
    if (isSaving) return;
    isSaving = true;
    try {
      for (const id of pending) {
        pending.delete(id);
        await saveTabById(id);
      }
    } finally {
      isSaving = false;
    }
  };
}

/** Saves drafts some seconds after their last change, or at every change with a delay of 0. Gives back what ends it. */
export function runAutoSave(delaySeconds: number): () => void {
  const save = createSaver();
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  const after = (key: string, delay: number, ids: () => string[]) => {
    clearTimeout(timers.get(key));
    timers.set(
      key,
      setTimeout(() => {
        timers.delete(key);
        save(ids());
      }, delay),
    );
  };

  const followDelayed = (unsaved: Record<string, string>, before: Record<string, string>) => {
    for (const id of Object.keys(unsaved)) {
      if (unsaved[id] !== before[id]) after(id, delaySeconds * 1000, () => [id]);
    }
    for (const [id, timer] of timers) {
      if (id in unsaved) continue;
      clearTimeout(timer);
      timers.delete(id);
    }
  };
  const followAtOnce = (unsaved: Record<string, string>) => {
    if (Object.keys(unsaved).length === 0) return;
    const { activeTabId } = cachedPanelTabs('main');
    if (activeTabId && activeTabId in unsaved) save([activeTabId]);
    after('others', SWEEP_DELAY_MS, () =>
      unsavedIds().filter((id) => id !== cachedPanelTabs('main').activeTabId),
    );
  };
  const follow = delaySeconds > 0 ? followDelayed : followAtOnce;

  isOn = true;
  follow(useEditorStore.getState().unsaved, {});
  const release = useEditorStore.subscribe(({ unsaved }, before) => {
    if (unsaved !== before.unsaved) follow(unsaved, before.unsaved);
  });
  return () => {
    isOn = false;
    release();
    for (const timer of timers.values()) clearTimeout(timer);
  };
}
