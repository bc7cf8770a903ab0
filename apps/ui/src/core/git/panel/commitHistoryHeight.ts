import { create } from 'zustand';
import { readStored, writeStored } from '../../storage';

const KEY = 'pelmor:commit-history-height';
export const COMMIT_HISTORY_MIN_HEIGHT = 80;
export const COMMIT_HISTORY_KEY_STEP = 16;
const COMMIT_HISTORY_MAX_SHARE = 0.5;
const SCM_LISTS_FALLBACK_KEEP = 120;

interface HeightStore {
  /** Null lets the pane take its list's height. */
  height: number | null;
  setHeight: (height: number | null) => void;
}

export const useCommitHistoryHeightStore = create<HeightStore>()((set) => {
  const stored = Number(readStored(KEY));
  return {
    height: Number.isFinite(stored) && stored > 0 ? stored : null,
    setHeight: (height) => {
      writeStored(KEY, height === null ? null : String(Math.round(height)));
      set({ height });
    },
  };
});

/** What shows the last list's header and first row. */
function measureScmListsKeep(lists: Element): number {
  const section = [...lists.querySelectorAll('[data-scm-section]')].at(-1);
  if (!section) return SCM_LISTS_FALLBACK_KEEP;
  const { bottom } = (section.querySelector('[data-scm-row]') ?? section).getBoundingClientRect();
  return bottom - lists.getBoundingClientRect().top + lists.scrollTop;
}

/** The pane's height, and which heights it may take at the cost of the lists above its section. */
export function measurePane(pane: HTMLElement): { height: number; clamp: (wanted: number) => number } {
  const lists = pane.closest('[data-scm-history]')?.previousElementSibling;
  const height = pane.offsetHeight;
  const above = lists?.clientHeight ?? 0;
  const keep = lists ? Math.min(measureScmListsKeep(lists), (above + height) * COMMIT_HISTORY_MAX_SHARE) : 0;
  const limit = height + Math.max(above - keep, 0);
  return {
    height,
    clamp: (wanted) => Math.round(Math.max(Math.min(wanted, limit), COMMIT_HISTORY_MIN_HEIGHT)),
  };
}
