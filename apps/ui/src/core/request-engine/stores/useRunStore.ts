import type { PageResponse } from '@pelmor/sdk/ui';
import { create } from 'zustand';
import type { RequestRun } from '../run/RequestRun';
import type { SectionMeta } from './responseStore';

/** A response that comes sooner takes the old one's place directly: nothing flashes, and it waits for no other frame. */
export const WAITING_SHOWN_AFTER_MS = 200;

export interface TabRun {
  /** Null once it has ended. */
  run: RequestRun | null;
  /** It has lasted for `WAITING_SHOWN_AFTER_MS`. */
  isShown?: boolean;
  /** The one whose request is under way. */
  section?: { index: number; meta: SectionMeta };
  /** That request, too, has lasted for a while. */
  isSectionShown?: boolean;
  /** The plugin that keeps it waiting for long. */
  awaitedPlugin?: string;
  data?: PageResponse;
  error?: Error;
}

/** The latest run of each tab. */
export const useRunStore = create<Record<string, TabRun | undefined>>()(() => ({}));

/** A run that a later one has replaced changes nothing. */
export function updateRun(run: RequestRun, changed: Partial<TabRun>): void {
  const current = useRunStore.getState()[run.tabId];
  if (current?.run === run) useRunStore.setState({ [run.tabId]: { ...current, ...changed } });
}

export const runOf = (tabId: string | undefined): RequestRun | null =>
  useRunStore.getState()[tabId ?? '']?.run ?? null;
