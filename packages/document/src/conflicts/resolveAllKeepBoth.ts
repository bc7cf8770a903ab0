import { groupConflictsByBlock } from './groupConflictsByBlock';
import { parseConflictMarkers } from './parseConflictMarkers';
import { rebuildConflictText, textWithChoice } from './resolveConflicts';
import { validatePelmFile } from './validatePelmFile';

/** Keeps both sides in a document's prose; `skipped` counts the groups where that would break it. */
export function resolveAllKeepBoth(text: string): { content: string; skipped: number } {
  const segments = parseConflictMarkers(text);
  const groups = groupConflictsByBlock(text);
  const cache = new Map<string, boolean>();
  const safe = groups.filter(
    ({ indices, metadata, fenced }) =>
      !metadata && !fenced && validatePelmFile(textWithChoice(segments, indices, 'both'), cache).valid,
  );
  const chosen = new Set(safe.flatMap(({ indices }) => indices));
  return {
    content: rebuildConflictText(segments, (index) => (chosen.has(index) ? 'both' : undefined)),
    skipped: groups.length - safe.length,
  };
}
