/*
 * Narrows a list of history entries by period and search text without blocking the page. The first
 * slice of the search runs during rendering, so a small history has its final result at once. An
 * effect continues from there in slices, first over what is in memory and then over entries whose
 * bodies had to be read. Results are tied to the search they belong to, and a change of filter or
 * entries starts a new one and stops the old loop.
 */
import type { HistoryEntry } from '@pelmor/contract';
import { useEffect, useMemo, useState } from 'react';
import { nextTask } from '../../helpers/nextTask';
import { DAY_MS, historyDateRange } from '../entries/formatting';
import { readBodies, wholeIfRead } from '../entries/outlines';
import { entryMatches, patternOf } from '../entries/searchEntries';

/** How long the search may keep the page from drawing. */
const SLICE_MS = 16;
/** How often a long search shows what it has found. */
const REDRAW_MS = 200;

export interface Filter {
  search: string;
  period: 'all' | 'today' | 'yesterday' | 'week' | 'custom';
  /** As the date inputs give them. */
  start: string;
  end: string;
}

/** With `wholeDays` the custom ends are dates, and an open end is now. */
function rangeOf({ period, start, end }: Filter, wholeDays: boolean) {
  const openEnd = wholeDays ? Date.now() : Number.POSITIVE_INFINITY;
  if (period !== 'custom') return historyDateRange(period, openEnd);
  // A bare date would be parsed as UTC. The added time makes it midnight in the local zone.
  const timeOf = (text: string) => new Date(wholeDays ? `${text}T00:00` : text).getTime();
  // With whole days, an end of 2024-05-02 becomes that midnight plus a day less one millisecond,
  // so the last day counts in full.
  return {
    from: start ? timeOf(start) : Number.NEGATIVE_INFINITY,
    to: end ? timeOf(end) + (wholeDays ? DAY_MS - 1 : 0) : openEnd,
  };
}

interface Progress {
  found: ReadonlySet<HistoryEntry>;
  unsearched: HistoryEntry[];
  /** Searched without their bodies, and not found. */
  outlines: HistoryEntry[];
}

/**
 * Copies what it extends, so `before` stays usable as the starting point of another run. An entry
 * that fails with its body read is dropped for good; without the body it waits in `outlines`.
 */
function searchOn(pattern: RegExp, before: Progress): Progress {
  const stop = performance.now() + SLICE_MS;
  const [found, outlines] = [new Set(before.found), [...before.outlines]];
  let searched = 0;
  for (const entry of before.unsearched) {
    const whole = wholeIfRead(entry);
    if (entryMatches(whole ?? entry, pattern)) found.add(entry);
    else if (!whole) outlines.push(entry);
    // The clock is read once per 32 entries. With 100 entries and the time up at 64, the other 36
    // stay in `unsearched`. Each call with entries left gets some done, so the loop advances.
    if (++searched % 32 === 0 && performance.now() > stop) break;
  }
  return { found, outlines, unsearched: before.unsearched.slice(searched) };
}

const isDone = ({ unsearched, outlines }: Progress) => unsearched.length + outlines.length === 0;

/** The entries that pass. In a large history the newest matches show at once, and the others follow. */
export function useEntryFilter(entries: HistoryEntry[], wholeDays: boolean) {
  const [filter, setFilter] = useState<Filter>({ search: '', period: 'all', start: '', end: '' });
  const search = useMemo(() => {
    const range = rangeOf(filter, wholeDays);
    const dated = range
      ? entries.filter(({ timestamp }) => timestamp >= range.from && timestamp <= range.to)
      : entries;
    const pattern = patternOf(filter.search);
    const isSearch = filter.search.trim() !== '';
    const first = searchOn(pattern, { found: new Set(), unsearched: isSearch ? dated : [], outlines: [] });
    return {
      dated,
      pattern,
      first,
      found: isSearch ? dated.filter((entry) => first.found.has(entry)) : dated,
    };
  }, [entries, filter, wholeDays]);

  const [later, setLater] = useState<{ of: typeof search; found: HistoryEntry[]; isDone: boolean }>();
  useEffect(() => {
    let isCurrent = true;
    void (async () => {
      let progress = search.first;
      let reading: Promise<void> | undefined;
      let shownAt = performance.now();
      while (!isDone(progress)) {
        if (progress.unsearched.length === 0) {
          // Starts once per search, and only after all entries have been tried without their
          // bodies.
          reading ??= readBodies(search.dated, () => isCurrent);
          // Wakes at least every `REDRAW_MS`, so bodies already read can be searched before the
          // whole reading ends.
          await Promise.race([reading, new Promise((resolve) => setTimeout(resolve, REDRAW_MS))]);
          const { outlines } = progress;
          progress = {
            ...progress,
            unsearched: outlines.filter(wholeIfRead),
            outlines: outlines.filter((entry) => !wholeIfRead(entry)),
          };
        }
        await nextTask();
        // The wait may have outlived this search; going on would store a result nobody asks for.
        if (!isCurrent) return;
        progress = searchOn(search.pattern, progress);
        // Slices ending 40 and 120 ms after the last showing continue silently, one at 210 ms
        // shows its finds. The final slice shows at once.
        if (!isDone(progress) && performance.now() < shownAt + REDRAW_MS) continue;
        shownAt = performance.now();
        const { found } = progress;
        setLater({
          of: search,
          found: search.dated.filter((entry) => found.has(entry)),
          isDone: isDone(progress),
        });
      }
    })();
    return () => {
      isCurrent = false;
    };
  }, [search]);

  // A result of an earlier search is ignored, so a new filter starts from its own first slice,
  // even before the effect has run.
  const current = later?.of === search ? later : { found: search.found, isDone: isDone(search.first) };
  return {
    filter,
    changeFilter: (changed: Partial<Filter>) => setFilter((current) => ({ ...current, ...changed })),
    found: current.found,
    isSearching: !current.isDone,
  };
}
