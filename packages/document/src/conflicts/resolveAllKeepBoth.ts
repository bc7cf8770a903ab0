import { groupConflictsByBlock } from './groupConflictsByBlock';
import { uidsOf } from './joinAddedBlocks';
import { parseConflictMarkers } from './parseConflictMarkers';
import { rebuildConflictText, textWithChoice } from './resolveConflicts';
import { validatePelmFile } from './validatePelmFile';

/** How many blocks stand in a text a second time. */
function countRepeated(text: string): number {
  const uids = uidsOf(text.split('\n'));
  return uids.length - new Set(uids).size;
}

/** Keeps both sides in a document's prose; `skipped` counts the groups where that would break it. */
export function resolveAllKeepBoth(text: string): { content: string; skipped: number } {
  const segments = parseConflictMarkers(text);
  const groups = groupConflictsByBlock(text);
  const cache = new Map<string, boolean>();
  const repeated = countRepeated(textWithChoice(segments, [], 'current'));
  const safe = groups.filter(({ indices, metadata, fenced }) => {
    if (metadata || fenced) return false;
    const both = textWithChoice(segments, indices, 'both');
    // A section that one side has moved, and the other edited, would be there twice.
    return validatePelmFile(both, cache).valid && countRepeated(both) <= repeated;
  });
  const chosen = new Set(safe.flatMap(({ indices }) => indices));
  return {
    content: rebuildConflictText(segments, (index) => (chosen.has(index) ? 'both' : undefined)),
    skipped: groups.length - safe.length,
  };
}
