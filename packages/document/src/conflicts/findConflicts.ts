import { type ConflictHunk, linesOfHunk, parseConflictMarkers } from './parseConflictMarkers';

/** Where a hunk stands in its text. */
export interface Conflict {
  hunk: ConflictHunk;
  start: number;
  /** The end of the closing line. */
  end: number;
  /** Whether one side opens a block that it doesn't close, or the other way round. */
  changesBlock: boolean[];
}

export const hasOddFences = (lines: string[]): boolean =>
  lines.filter((line) => line.startsWith('```')).length % 2 === 1;

export function findConflicts(text: string): Conflict[] {
  if (!text.includes('<<<<<<<')) return [];
  const conflicts: Conflict[] = [];
  let at = 0;
  for (const segment of parseConflictMarkers(text)) {
    const start = at;
    for (const line of segment.kind === 'text' ? segment.lines : linesOfHunk(segment.hunk))
      at += line.length + 1;
    if (segment.kind === 'text') continue;
    const { hunk } = segment;
    const end = at - (hunk.close.endsWith('\r') ? 2 : 1);
    conflicts.push({ hunk, start, end, changesBlock: [hunk.current, hunk.incoming].map(hasOddFences) });
  }
  return conflicts;
}
