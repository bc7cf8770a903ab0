import {
  applyChoiceToAll,
  findConflicts,
  type MergedVersions,
  mergeDocuments,
  mergeLines,
  shownConflicts,
} from '@pelmor/document';
import type { mergeInWorker } from './mergeInWorker';

/** The conflicts in a text, without our own halves. */
const othersIn = (text: string) =>
  findConflicts(text).map(({ hunk }) => JSON.stringify({ ...hunk, index: 0, current: [] }));

function mergeForOurs({ base, ours, theirs }: MergedVersions): string | undefined {
  // A draft still shows the conflicts that have been resolved in its file since. Our halves of them stay, or all of them where
  // something was typed into another half.
  const known = othersIn(base);
  const isSettled = othersIn(theirs).length === 0 && othersIn(ours).every((other) => known.includes(other));
  const settle = (text: string) => (isSettled ? applyChoiceToAll(text, 'current') : text);
  const versions = { base: settle(base), ours: settle(ours), theirs };
  const merged = mergeDocuments(versions, { current: 'ours', incoming: 'theirs' });
  return merged && applyChoiceToAll(merged.text, 'current');
}

/** The saves behind a longer merge would wait for seconds. */
const LONGEST_TEXT = 2_000_000;

/** For files that aren't documents. Where both have changed the same lines, nothing is merged. */
function mergeText({ base, ours, theirs }: MergedVersions): string | undefined {
  if (theirs.length > LONGEST_TEXT) return undefined;
  return mergeLines([base.split('\n'), ours.split('\n'), theirs.split('\n')])?.join('\n');
}

const merges = {
  document: mergeForOurs,
  text: mergeText,
  conflicts: (versions: MergedVersions, conflicted: string) => shownConflicts(conflicted, versions),
};
export type MergeKind = keyof typeof merges;

self.onmessage = ({
  data: [kind, versions, conflicted = ''],
}: MessageEvent<Parameters<typeof mergeInWorker>>) => {
  self.postMessage(merges[kind](versions, conflicted));
};
