import {
  applyChoiceToAll,
  findConflicts,
  type MergedVersions,
  mergeDocuments,
  shownConflicts,
} from '@pelmor/document';
import type { mergeInWorker } from './mergeInWorker';

function mergeForOurs({ base, ours, theirs }: MergedVersions): string | undefined {
  // What was typed during a merge stands beside conflicts that have been resolved since.
  const settle = (text: string) =>
    findConflicts(theirs).length > 0 ? text : applyChoiceToAll(text, 'current');
  const versions = { base: settle(base), ours: settle(ours), theirs };
  const merged = mergeDocuments(versions, { current: 'ours', incoming: 'theirs' });
  return merged && applyChoiceToAll(merged.text, 'current');
}

self.onmessage = ({ data: [versions, conflicted] }: MessageEvent<Parameters<typeof mergeInWorker>>) => {
  self.postMessage(conflicted === undefined ? mergeForOurs(versions) : shownConflicts(conflicted, versions));
};
