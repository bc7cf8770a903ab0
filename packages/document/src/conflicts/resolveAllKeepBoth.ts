import { divideDocument, type Section } from './documentPieces';
import { hasOddFences } from './findConflicts';
import { type ConflictGroup, groupConflictsByBlock } from './groupConflictsByBlock';
import { haveSameBlocks } from './pairPieces';
import { parseConflictMarkers } from './parseConflictMarkers';
import { applyChoicesByIndex, applyChoiceToAll } from './resolveConflicts';
import { validatePelmFile } from './validatePelmFile';

/** How many blocks stand in a text a second time. */
function countRepeated(text: string): number {
  const uids = [...text.matchAll(/(?:^\s*|[{,]\s*)["']?uid["']?: *["']?([^\s"',}]+)/gm)].map(
    ([, uid]) => uid,
  );
  return uids.length - new Set(uids).size;
}

const sectionsOf = (lines: string[]): Section[] =>
  divideDocument(lines.join('\n').replaceAll('\r', '')).sections;

/** Which of these conflicts lie in a block, or are about one: both versions of that can't stay. */
function findAboutBlocks(text: string, indices: readonly number[]): Set<number> {
  const asked = new Set(indices);
  const found = new Set<number>();
  let isInBlock = false;
  for (const segment of parseConflictMarkers(text)) {
    const lines = segment.kind === 'text' ? segment.lines : segment.hunk.current;
    if (segment.kind === 'conflict' && asked.has(segment.hunk.index)) {
      const { index, incoming } = segment.hunk;
      if (isInBlock || haveSameBlocks(sectionsOf(lines), sectionsOf(incoming))) found.add(index);
    }
    if (hasOddFences(lines)) isInBlock = !isInBlock;
  }
  return found;
}

/** The text with both sides of some conflicts, none of them about a block, unless that would break it or repeat a block. */
function joinSides(
  text: string,
  indices: readonly number[],
  validityCache?: Map<string, boolean>,
): string | undefined {
  const both = applyChoicesByIndex(text, new Map(indices.map((index) => [index, 'both'])));
  const [before, after] = [text, both].map((version) => applyChoiceToAll(version, 'current')) as [
    string,
    string,
  ];
  const isSafe =
    validatePelmFile(after, validityCache).valid && countRepeated(after) <= countRepeated(before);
  return isSafe ? both : undefined;
}

export const keepBothWhereSafe = (
  text: string,
  indices: readonly number[],
  validityCache?: Map<string, boolean>,
): string | undefined =>
  findAboutBlocks(text, indices).size > 0 ? undefined : joinSides(text, indices, validityCache);

/** Keeps both sides of a document; `skipped` counts the groups where that would break it. */
export function resolveAllKeepBoth(text: string): { content: string; skipped: number } {
  const validityCache = new Map<string, boolean>();
  const groups = groupConflictsByBlock(text);
  const indicesOf = (some: ConflictGroup[]) => some.flatMap((group) => group.indices);
  const aboutBlocks = findAboutBlocks(text, indicesOf(groups));
  const others = groups.filter(
    ({ metadata, indices }) => !metadata && !indices.some((index) => aboutBlocks.has(index)),
  );
  let content = text;
  let skipped = groups.length - others.length;
  // From the end, so that the indices before stay as they are.
  const keepBoth = (some: ConflictGroup[]) => {
    if (some.length === 0) return;
    const both = joinSides(content, indicesOf(some), validityCache);
    if (both !== undefined) content = both;
    else if (some.length === 1) skipped += 1;
    else {
      const middle = some.length >> 1;
      keepBoth(some.slice(middle));
      keepBoth(some.slice(0, middle));
    }
  };
  keepBoth(others);
  return { content, skipped };
}
