import type { Piece } from './documentPieces';
import {
  type DocumentSides,
  findContested,
  hasMovedPieces,
  type MergedDocument,
  type MergeOptions,
  mergeSides,
  pairVersions,
  readSides,
} from './mergeDocuments';
import { findCommon } from './mergeLines';
import { type ConflictHunk, hunksOf, linesOfHunk, parseConflictMarkers } from './parseConflictMarkers';
import { writeMerge, writeVersions } from './writeMerge';

const withoutReturns = (text: string | undefined) => text?.replaceAll('\r', '');

/**
 * Where blocks have moved, git may take lines of one for lines of another, and neither side is then what anybody wrote.
 * Where some have gone, a conflict may hold half a section. This merges the versions by their blocks instead, if nobody
 * has begun to settle the text.
 */
function mergeAnew(
  text: string,
  sides: DocumentSides,
  hunk: ConflictHunk,
  { versions, cache = new Map() }: MergeOptions,
): string | undefined {
  if (!versions || withoutReturns(versions.left) !== withoutReturns(text)) return undefined;
  const whole = pairVersions(text, versions, cache);
  const piecesOf = ({ pieces, order }: MergedDocument) => order.flatMap((key) => pieces.get(key) ?? []);
  const isFaithful = (side: 'current' | 'incoming') => {
    const [written, meant] = [sides, whole].map((each) => piecesOf(mergeSides(each, side)));
    return (
      written?.length === meant?.length &&
      written?.every((piece, place) => whole.saysSame(piece, meant?.[place]))
    );
  };
  const { old, ours, theirs } = whole;
  const isComplete = [...old.keys()].every((key) => ours.has(key) && theirs.has(key));
  if (isComplete && !hasMovedPieces(whole) && isFaithful('current') && isFaithful('incoming'))
    return undefined;
  return writeMerge(whole, hunk);
}

/**
 * Git compares lines. It weaves two added sections into each other, and takes ids for changes. This writes its conflicts
 * anew, so that each holds whole blocks or lies within one, and leaves out those that say the same on both sides.
 */
export function alignConflicts(text: string, options?: MergeOptions): string {
  const segments = parseConflictMarkers(text);
  const [hunk] = hunksOf(segments);
  if (!hunk) return text;
  const sides = readSides(segments, () => true, options ?? {});
  const anew = mergeAnew(text, sides, hunk, options ?? {});
  if (anew !== undefined) return anew;
  const { ours, theirs, saysSame } = sides;
  const common = findCommon([...ours.keys()], [...theirs.keys()]);
  const written: string[] = [];
  const write = (lines: readonly string[]) => {
    for (const line of lines) written.push(line);
  };
  const writeHunk = (current: string[], incoming: string[]) =>
    write(linesOfHunk({ ...hunk, base: null, current, incoming }));

  /** What only one side has at a place. */
  const writeUnpaired = (current: Piece[], incoming: Piece[]) => {
    const areParagraphs = [...current, ...incoming].every(({ kind }) => kind === 'prose');
    if (areParagraphs && current.length === incoming.length) {
      for (const [index, { gap, lines }] of current.entries()) {
        write(gap);
        writeHunk(lines, incoming[index]?.lines ?? []);
      }
      return;
    }
    const [first, other] = [current[0], incoming[0]];
    const shared = first && other ? Math.min(first.gap.length, other.gap.length) : 0;
    write(first?.gap.slice(0, shared) ?? []);
    const linesOf = (pieces: Piece[]) => pieces.flatMap(({ gap, lines }) => [...gap, ...lines]).slice(shared);
    if (current.length + incoming.length > 0) writeHunk(linesOf(current), linesOf(incoming));
  };

  // What one side has removed and the other edited is a question of its own, beside what either has added.
  const contested = findContested(sides);
  const divide = (entries: [string, Piece][]) => {
    const isContested = ([key]: [string, Piece]) => contested.has(key);
    const first = entries.findIndex(isContested);
    const [start, end] =
      first < 0 ? [entries.length, entries.length] : [first, entries.findLastIndex(isContested) + 1];
    return [entries.slice(0, start), entries.slice(start, end), entries.slice(end)].map((part) =>
      part.map(([, piece]) => piece),
    );
  };

  const theirPieces = [...theirs];
  let mine: [string, Piece][] = [];
  const writeUntil = (key?: string) => {
    const end = key === undefined ? theirPieces.length : theirPieces.findIndex(([other]) => other === key);
    const others = divide(theirPieces.splice(0, end + 1).filter(([other]) => other !== key));
    for (const [part, pieces] of divide(mine).entries()) writeUnpaired(pieces, others[part] ?? []);
    mine = [];
  };
  for (const [key, piece] of ours) {
    const other = theirs.get(key);
    if (!common.has(key) || !other) mine.push([key, piece]);
    else {
      writeUntil(key);
      write(piece.gap);
      write(saysSame(piece, other) ? piece.lines : writeVersions(piece.lines, other.lines, hunk));
    }
  }
  writeUntil();
  write(sides.current.rest);
  return written.join('\n');
}
