import { alignConflicts } from './alignConflicts';
import { divideDocument, meaningOf } from './documentPieces';
import { findConflicts } from './findConflicts';
import { hasMovedPieces, joinSides, pairVersions } from './mergeDocuments';
import type { MergedVersions } from './pairPieces';
import type { SideLabels } from './parseConflictMarkers';
import { validatePelmFile } from './validatePelmFile';
import { writeMerge } from './writeMerge';

/** What each section says, in any order: where two people have moved sections, several orders are right. */
function sectionsOf(text: string, cache: Map<string, string>): string {
  const sections: string[][] = [[]];
  for (const piece of divideDocument(text).pieces) {
    if (piece.type === 'request-separator') sections.push([]);
    sections.at(-1)?.push(meaningOf(piece, cache));
  }
  return sections
    .map((section) => section.join('\n'))
    .sort()
    .join('\n');
}

/**
 * Corrects what git has made of a document's merge. Git compares lines: where sections have moved, it may put a block into
 * another section, leave it twice, or see conflicts in what both sides say.
 */
export function checkMerge(left: string, versions: MergedVersions, labels: SideLabels): string {
  const { base, ours, theirs } = versions;
  const isValid = (text: string) => validatePelmFile(text).valid;
  // Without an ancestor, nothing tells what has moved.
  if (!base || ![base, ours, theirs].every(isValid)) return left;
  const cache = new Map<string, string>();
  const sides = pairVersions(left, versions, cache);
  if (findConflicts(left).length > 0 && !hasMovedPieces(sides)) {
    const aligned = alignConflicts(left, { versions: { ...versions, left }, cache });
    return isValid(aligned) ? aligned : left;
  }
  const both = joinSides(sides);
  if (both !== undefined)
    return !isValid(both) || sectionsOf(both, cache) === sectionsOf(left, cache) ? left : both;
  return writeMerge(sides, {
    index: 0,
    open: `<<<<<<< ${labels.current}`,
    current: [],
    base: null,
    separator: '=======',
    incoming: [],
    close: `>>>>>>> ${labels.incoming}`,
  });
}
