import { gapBehind, type Piece } from './documentPieces';
import { type DocumentSides, findContested, mergeSides } from './mergeDocuments';
import { type ConflictHunk, linesOfHunk } from './parseConflictMarkers';

/** The lines of two versions of a piece, with one conflict from their first difference to their last. */
export function writeVersions(current: string[], incoming: string[], hunk: ConflictHunk): string[] {
  const shorter = Math.min(current.length, incoming.length);
  let [start, end] = [0, 0];
  while (start < shorter && current[start] === incoming[start]) start += 1;
  while (end < shorter - start && current.at(-1 - end) === incoming.at(-1 - end)) end += 1;
  if (start === current.length && start === incoming.length) return current;
  const side = (lines: string[]) => lines.slice(start, lines.length - end);
  return [
    ...current.slice(0, start),
    ...linesOfHunk({ ...hunk, base: null, current: side(current), incoming: side(incoming) }),
    ...current.slice(current.length - end),
  ];
}

/** The document that results from merging blocks instead of lines, with conflicts where the sides exclude each other. */
export function writeMerge(whole: DocumentSides, hunk: ConflictHunk): string {
  const { ours, theirs } = whole;
  const contested = findContested(whole);
  const [current, incoming] = [mergeSides(whole, 'current'), mergeSides(whole, 'incoming')];
  const lines: string[] = [];
  const linesOf = (keys: string[], side: Map<string, Piece>) =>
    keys.flatMap((key, place) => {
      const piece = side.get(key);
      return piece ? [...gapBehind(place === 0 ? lines : keys, piece), ...piece.lines] : [];
    });
  let added: string[] = [];
  const writeAdded = () => {
    const [mine, others] = [ours, theirs].map((side) => added.filter((key) => side.has(key)));
    const isContested = (mine?.length && others?.length) || added.some((key) => contested.has(key));
    const [one, other] = [linesOf(mine ?? [], ours), linesOf(others ?? [], theirs)];
    lines.push(
      ...(isContested
        ? linesOfHunk({ ...hunk, base: null, current: one, incoming: other })
        : [...one, ...other]),
    );
    added = [];
  };
  for (const key of current.order) {
    const [one, other] = [current.pieces.get(key), incoming.pieces.get(key)];
    if (ours.has(key) && theirs.has(key) && one && other) {
      writeAdded();
      lines.push(...gapBehind(lines, one), ...writeVersions(one.lines, other.lines, hunk));
    } else {
      if (added[0] !== undefined && contested.has(added[0]) !== contested.has(key)) writeAdded();
      added.push(key);
    }
  }
  writeAdded();
  return [...lines, ...whole.current.rest].join('\n');
}
