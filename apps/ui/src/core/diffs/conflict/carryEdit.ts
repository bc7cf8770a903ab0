import {
  type ConflictSegment,
  findPelmFences,
  hunksOf,
  parseConflictMarkers,
  rebuildConflictText,
} from '@pelmor/document';
import { diffSequences } from '../diffSequences';

const TIME_LIMIT_MS = 500;

interface Span {
  from: number;
  to: number;
}

const linesOf = (text: string) => text.split('\n').map((line) => line.replace(/\r$/, ''));
const isBlank = (lines: string[]) => lines.every((line) => line.trim() === '');

/** The only place where a text has these lines. */
function findLines(text: string[], lines: string[]): Span | undefined {
  const places = text.flatMap((line, from) =>
    line === lines[0] && lines.every((wanted, step) => text[from + step] === wanted) ? from : [],
  );
  const [from] = places;
  return from === undefined || places.length > 1 ? undefined : { from, to: from + lines.length };
}

/** Git may cut the same change a few lines lower, amid a block: this moves the cuts up to where blocks begin. */
function liftOutOfBlocks(text: string[], { from, to }: Span): Span | undefined {
  const fences = findPelmFences(text.join('\n'));
  const startOf = (line: number) => text.slice(0, line).reduce((sum, { length }) => sum + length + 1, 0);
  const start = startOf(from);
  const torn = fences.find((fence) => fence.start < start && start <= fence.end);
  if (!torn) return { from, to };
  let lift = 0;
  while (startOf(from - lift) > torn.start) {
    lift += 1;
    if (text[from - lift] !== text[to - lift]) return undefined;
  }
  return { from: from - lift, to: to - lift };
}

function trimBlank(text: string[], { from, to }: Span): string[] {
  const lines = text.slice(from, to);
  while (lines[0]?.trim() === '') lines.shift();
  while (lines.at(-1)?.trim() === '') lines.pop();
  return lines;
}

/** Where a place between two lines was before the change; a place amid changed lines has no counterpart. */
function placeBefore(stretches: ReturnType<typeof diffSequences>, place: number): number | undefined {
  for (const { isChanged, base, baseCount, compare, compareCount } of stretches) {
    if (place === compare) return base;
    if (place === compare + compareCount) return base + baseCount;
    if (!isChanged && place > compare && place < compare + compareCount) return base + place - compare;
  }
  return undefined;
}

export type EditedSide = 'current' | 'incoming';

/** The side that still has blocks where the other one has removed them. */
export function editedSideOf(segments: ConflictSegment[], index: number): EditedSide | undefined {
  const hunk = hunksOf(segments)[index];
  if (!hunk || isBlank(hunk.current) === isBlank(hunk.incoming)) return undefined;
  return isBlank(hunk.current) ? 'incoming' : 'current';
}

/**
 * For blocks that one side has moved away and the other has edited: the text in which they stand at their new place, as
 * edited. `base` and `edited` are the file before the merge and on the side that edited it. Undefined unless the moved
 * blocks are otherwise unchanged.
 */
export function carryEdit(text: string, index: number, base: string, edited: string): string | undefined {
  const segments = parseConflictMarkers(text);
  const side = editedSideOf(segments, index);
  const hunk = hunksOf(segments)[index];
  if (!side || !hunk) return undefined;
  const [before, after] = [linesOf(base), linesOf(edited)];
  const found = findLines(after, linesOf(hunk[side].join('\n')));
  const span = found && liftOutOfBlocks(after, found);
  if (!span) return undefined;
  const stretches = diffSequences(before, after, TIME_LIMIT_MS);
  const [from, to] = [placeBefore(stretches, span.from), placeBefore(stretches, span.to)];
  if (from === undefined || to === undefined) return undefined;
  const moved = trimBlank(before, { from, to });
  if (moved.length === 0) return undefined;

  const places = segments.flatMap((segment) => {
    const place = segment.kind === 'text' && findLines(linesOf(segment.lines.join('\n')), moved);
    return place ? { segment, place } : [];
  });
  const [target] = places;
  if (!target || places.length > 1) return undefined;
  const { lines } = target.segment as { lines: string[] };
  const lineEnd = lines[target.place.from]?.endsWith('\r') ? '\r' : '';
  const carried = trimBlank(after, span).map((line) => line + lineEnd);
  const changed: ConflictSegment = {
    kind: 'text',
    lines: lines.toSpliced(target.place.from, moved.length, ...carried),
  };
  return rebuildConflictText(
    segments.map((segment) => (segment === target.segment ? changed : segment)),
    (place) => (place === index ? (side === 'current' ? 'incoming' : 'current') : undefined),
  );
}
