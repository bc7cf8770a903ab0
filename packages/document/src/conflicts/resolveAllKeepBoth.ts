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

/** Whether a conflict lies in a block, or about one: both versions of that can't stay. */
function isAboutBlock(text: string, indices: ReadonlySet<number>): boolean {
  const before: string[] = [];
  return parseConflictMarkers(text).some((segment) => {
    const lines = segment.kind === 'text' ? segment.lines : segment.hunk.current;
    const isInBlock = hasOddFences(before);
    for (const line of lines) if (line.startsWith('```')) before.push(line);
    if (segment.kind === 'text' || !indices.has(segment.hunk.index)) return false;
    return isInBlock || haveSameBlocks(sectionsOf(lines), sectionsOf(segment.hunk.incoming));
  });
}

/** The text with both sides of some conflicts, unless that would break it, or repeat a block. */
export function keepBothWhereSafe(
  text: string,
  indices: readonly number[],
  validityCache?: Map<string, boolean>,
): string | undefined {
  if (isAboutBlock(text, new Set(indices))) return undefined;
  const both = applyChoicesByIndex(text, new Map(indices.map((index) => [index, 'both'])));
  const [before, after] = [text, both].map((version) => applyChoiceToAll(version, 'current')) as [
    string,
    string,
  ];
  const isSafe =
    validatePelmFile(after, validityCache).valid && countRepeated(after) <= countRepeated(before);
  return isSafe ? both : undefined;
}

/** Keeps both sides of a document; `skipped` counts the groups where that would break it. */
export function resolveAllKeepBoth(text: string): { content: string; skipped: number } {
  const validityCache = new Map<string, boolean>();
  let content = text;
  let skipped = 0;
  // From the end, so that the indices before stay as they are.
  const keepBoth = (groups: ConflictGroup[]) => {
    if (groups.length === 0) return;
    const indices = groups.flatMap((group) => group.indices);
    const isMetadata = groups.some(({ metadata }) => metadata);
    const both = isMetadata ? undefined : keepBothWhereSafe(content, indices, validityCache);
    if (both !== undefined) content = both;
    else if (groups.length === 1) skipped += 1;
    else {
      const middle = groups.length >> 1;
      keepBoth(groups.slice(middle));
      keepBoth(groups.slice(0, middle));
    }
  };
  keepBoth(groupConflictsByBlock(text));
  return { content, skipped };
}
