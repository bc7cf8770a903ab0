/*
 * Turns times and durations into short texts, and gives components a tick that keeps such texts
 * current.
 */
import { useEffect, useReducer } from 'react';

/**
 * Longest first, as formatAgo takes the first unit that fits: an age of 5,400,000 ms gives "1h
 * ago".
 */
const UNITS = [
  [86_400_000, 'd'],
  [3_600_000, 'h'],
  [60_000, 'm'],
  [1000, 's'],
] as const;

export function formatAgo(time: number): string {
  const age = Date.now() - time;
  // False below 5 seconds and for a time in the future, which both read as "just now".
  const unit = age >= 5000 && UNITS.find(([length]) => age >= length);
  return unit ? `${Math.floor(age / unit[0])}${unit[1]} ago` : 'just now';
}

export const formatLocalDateTime = (time: number): string => new Date(time).toLocaleString();

export const formatElapsed = (milliseconds: number): string =>
  milliseconds < 1000 ? `${Math.round(milliseconds)}ms` : `${(milliseconds / 1000).toFixed(1)}s`;

/** Renders its component again once in each interval. */
export function useNowTick(interval = 10_000): void {
  const [, tick] = useReducer((ticks: number) => ticks + 1, 0);
  useEffect(() => {
    const timer = setInterval(tick, interval);
    return () => clearInterval(timer);
  }, [interval]);
}
