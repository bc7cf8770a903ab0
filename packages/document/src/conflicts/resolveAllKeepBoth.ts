import { type ConflictGroup, groupConflictsByBlock } from './groupConflictsByBlock';
import { keepBothSides, type MergeOptions } from './mergeDocuments';
import { applyChoiceToAll } from './resolveConflicts';
import { validatePelmFile } from './validatePelmFile';

/** How many blocks stand in a text a second time. */
function countRepeated(text: string): number {
  const uids = [...text.matchAll(/^\s*uid: (\S+)/gm)].map(([, uid]) => uid);
  return uids.length - new Set(uids).size;
}

export interface KeepBothOptions extends MergeOptions {
  validityCache?: Map<string, boolean> | undefined;
}

/** The text with both sides of some conflicts, unless that would break it or repeat a block. */
export function keepBothWhereSafe(
  text: string,
  indices: readonly number[],
  options: KeepBothOptions = {},
): string | undefined {
  const both = keepBothSides(text, indices, options);
  if (both === undefined) return undefined;
  const [before, after] = [text, both].map((version) => applyChoiceToAll(version, 'current'));
  const isSafe =
    validatePelmFile(after ?? '', options.validityCache).valid &&
    countRepeated(after ?? '') <= countRepeated(before ?? '');
  return isSafe ? both : undefined;
}

/** Keeps both sides of a document; `skipped` counts the groups where that would break it. */
export function resolveAllKeepBoth(
  text: string,
  options: KeepBothOptions = { cache: new Map(), validityCache: new Map() },
): { content: string; skipped: number } {
  let content = text;
  let skipped = 0;
  // From the end, so that the indices before stay as they are.
  const keepBoth = (groups: ConflictGroup[]) => {
    if (groups.length === 0) return;
    const both = groups.some(({ metadata }) => metadata)
      ? undefined
      : keepBothWhereSafe(
          content,
          groups.flatMap(({ indices }) => indices),
          options,
        );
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
