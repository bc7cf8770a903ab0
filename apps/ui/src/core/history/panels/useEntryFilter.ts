import type { HistoryEntry } from '@pelmor/contract';
import { useEffect, useMemo, useState } from 'react';
import { nextTask } from '../../helpers/nextTask';
import { DAY_MS, historyDateRange } from '../entries/formatting';
import { readBodies, wholeIfRead } from '../entries/outlines';
import { entryMatches, patternOf } from '../entries/searchEntries';

/** How long the search may keep the page from drawing. */
const SLICE_MS = 16;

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
  const timeOf = (text: string) => new Date(wholeDays ? `${text}T00:00` : text).getTime();
  return {
    from: start ? timeOf(start) : Number.NEGATIVE_INFINITY,
    to: end ? timeOf(end) + (wholeDays ? DAY_MS - 1 : 0) : openEnd,
  };
}

interface Progress {
  found: HistoryEntry[];
  searched: number;
  /** Some were searched without their bodies. */
  lacksBodies?: boolean;
}

function searchOn(entries: HistoryEntry[], pattern: RegExp, before: Progress): Progress {
  const stop = performance.now() + SLICE_MS;
  const found = [...before.found];
  let { searched, lacksBodies } = before;
  for (const entry of entries.slice(searched)) {
    const whole = wholeIfRead(entry);
    lacksBodies ||= !whole;
    if (entryMatches(whole ?? entry, pattern)) found.push(entry);
    if (++searched % 32 === 0 && performance.now() > stop) break;
  }
  return { found, searched, lacksBodies };
}

/** The entries that pass. In a large history the newest matches show at once, and the others follow. */
export function useEntryFilter(entries: HistoryEntry[], wholeDays: boolean) {
  const [filter, setFilter] = useState<Filter>({ search: '', period: 'all', start: '', end: '' });
  const search = useMemo(() => {
    const range = rangeOf(filter, wholeDays);
    const dated = range
      ? entries.filter(({ timestamp }) => timestamp >= range.from && timestamp <= range.to)
      : entries;
    const pattern = patternOf(filter.search);
    const first: Progress = filter.search.trim()
      ? searchOn(dated, pattern, { found: [], searched: 0 })
      : { found: dated, searched: dated.length };
    return { dated, pattern, first };
  }, [entries, filter, wholeDays]);

  const [finished, setFinished] = useState<{ of: typeof search; progress: Progress }>();
  useEffect(() => {
    let isCurrent = true;
    void (async () => {
      let progress = search.first;
      while (progress.lacksBodies || progress.searched < search.dated.length) {
        if (progress.lacksBodies) {
          await readBodies(search.dated, () => isCurrent);
          progress = { found: [], searched: 0 };
        }
        await nextTask();
        if (!isCurrent) return;
        progress = searchOn(search.dated, search.pattern, progress);
      }
      if (progress !== search.first) setFinished({ of: search, progress });
    })();
    return () => {
      isCurrent = false;
    };
  }, [search]);

  const { found, searched, lacksBodies } = finished?.of === search ? finished.progress : search.first;
  return {
    filter,
    changeFilter: (changed: Partial<Filter>) => setFilter((current) => ({ ...current, ...changed })),
    found,
    isSearching: lacksBodies || searched < search.dated.length,
  };
}
