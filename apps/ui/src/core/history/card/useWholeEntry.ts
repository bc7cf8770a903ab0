import type { HistoryEntry } from '@pelmor/contract';
import { useEffect, useReducer } from 'react';
import { readBodies, wholeIfRead } from '../entries/outlines';

/** The entry with its bodies, or undefined while they are on their way. `isNeeded` has them read first. */
export function useWholeEntry(entry: HistoryEntry, isNeeded: boolean): HistoryEntry | undefined {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const whole = wholeIfRead(entry);
  useEffect(() => {
    if (isNeeded && !whole) void readBodies([entry]).then(redraw);
  }, [entry, isNeeded, whole]);
  return whole;
}
