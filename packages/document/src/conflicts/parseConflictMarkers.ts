/** What git writes into a file where a merge needs its user's decision. Lines keep their carriage return. */
export interface ConflictHunk {
  /** Counts only whole hunks. */
  index: number;
  open: string;
  current: string[];
  base: { marker: string; lines: string[] } | null;
  separator: string;
  incoming: string[];
  close: string;
}

export type ConflictSegment = { kind: 'text'; lines: string[] } | { kind: 'conflict'; hunk: ConflictHunk };

/** The sign of a marker line. There are exactly seven: a longer row of "=" underlines a heading. */
export const markerOf = (line: string): string | undefined => /^([<|=>])\1{6}(?: |\r?$)/.exec(line)?.[1];

/** The lines from an opening marker to the closing one; without a separator they are no hunk. */
function readHunk(lines: string[], index: number): ConflictHunk | undefined {
  const middle = lines.findIndex((line) => markerOf(line) === '=');
  if (middle < 0) return undefined;
  const before = lines.slice(1, middle);
  const ancestor = before.findIndex((line) => markerOf(line) === '|');
  return {
    index,
    open: lines[0] ?? '',
    current: ancestor < 0 ? before : before.slice(0, ancestor),
    base: ancestor < 0 ? null : { marker: before[ancestor] ?? '', lines: before.slice(ancestor + 1) },
    separator: lines[middle] ?? '',
    incoming: lines.slice(middle + 1, -1),
    close: lines.at(-1) ?? '',
  };
}

/** The one reader of conflict markers. A broken hunk stays plain text. */
export function parseConflictMarkers(text: string): ConflictSegment[] {
  const lines = text.split('\n');
  const segments: ConflictSegment[] = [];
  let plainFrom = 0;
  let opening: number | undefined;
  let count = 0;
  for (const [at, line] of lines.entries()) {
    const marker = markerOf(line);
    if (marker === '<') opening ??= at;
    if (marker !== '>' || opening === undefined) continue;
    const hunk = readHunk(lines.slice(opening, at + 1), count);
    if (hunk) {
      if (opening > plainFrom) segments.push({ kind: 'text', lines: lines.slice(plainFrom, opening) });
      segments.push({ kind: 'conflict', hunk });
      plainFrom = at + 1;
      count += 1;
    }
    opening = undefined;
  }
  if (plainFrom < lines.length) segments.push({ kind: 'text', lines: lines.slice(plainFrom) });
  return segments;
}

export const hunksOf = (segments: ConflictSegment[]): ConflictHunk[] =>
  segments.flatMap((segment) => (segment.kind === 'conflict' ? segment.hunk : []));

/** The hunk as it was written. */
export const linesOfHunk = ({ open, current, base, separator, incoming, close }: ConflictHunk): string[] => [
  open,
  ...current,
  ...(base ? [base.marker, ...base.lines] : []),
  separator,
  ...incoming,
  close,
];

export interface SideLabels {
  current: string;
  incoming: string;
}

export function conflictSideLabels(segments: ConflictSegment[]): SideLabels {
  const [first] = hunksOf(segments);
  return {
    current: first?.open.slice(7).trim() || 'HEAD',
    incoming: first?.close.slice(7).trim() || 'incoming',
  };
}

/**
 * Where the lines begin that keep a text from being resolved: every opening marker, and a closing one that was
 * forgotten. A lone separator may be an underline.
 */
export function findOpenMarkers(text: string): number[] {
  const places: number[] = [];
  let isOpen = false;
  for (const { 0: line, index } of text.matchAll(/(?<![^\n])[<>]{7}[^\n]*/g)) {
    const marker = markerOf(line);
    if (!marker) continue;
    if (marker === '<' || !isOpen) places.push(index);
    isOpen = marker === '<';
  }
  return places;
}
