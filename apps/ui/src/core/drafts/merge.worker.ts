import { applyChoiceToAll, type MergedVersions, mergeDocuments, shownConflicts } from '@pelmor/document';
import type { mergeInWorker } from './mergeInWorker';

function mergeForOurs(versions: MergedVersions): string | undefined {
  const merged = mergeDocuments(versions, { current: 'ours', incoming: 'theirs' });
  return merged && applyChoiceToAll(merged.text, 'current');
}

self.onmessage = ({ data: [versions, conflicted] }: MessageEvent<Parameters<typeof mergeInWorker>>) => {
  self.postMessage(conflicted === undefined ? mergeForOurs(versions) : shownConflicts(conflicted, versions));
};
