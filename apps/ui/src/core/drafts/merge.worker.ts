import {
  applyChoiceToAll,
  findConflicts,
  type MergedVersions,
  mergeDocuments,
  shownConflicts,
} from '@pelmor/document';
import type { mergeInWorker } from './mergeInWorker';

/** The conflicts in a text, without our own halves. */
const othersIn = (text: string) =>
  findConflicts(text).map(({ hunk }) => JSON.stringify({ ...hunk, index: 0, current: [] }));

function mergeForOurs({ base, ours, theirs }: MergedVersions): string | undefined {
  // What was typed during a merge stands beside conflicts that have been resolved since, or in them: that stays whole.
  const known = othersIn(base);
  const isSettled = othersIn(theirs).length === 0 && othersIn(ours).every((other) => known.includes(other));
  const settle = (text: string) => (isSettled ? applyChoiceToAll(text, 'current') : text);
  const versions = { base: settle(base), ours: settle(ours), theirs };
  const merged = mergeDocuments(versions, { current: 'ours', incoming: 'theirs' });
  return merged && applyChoiceToAll(merged.text, 'current');
}

self.onmessage = ({ data: [versions, conflicted] }: MessageEvent<Parameters<typeof mergeInWorker>>) => {
  self.postMessage(conflicted === undefined ? mergeForOurs(versions) : shownConflicts(conflicted, versions));
};
