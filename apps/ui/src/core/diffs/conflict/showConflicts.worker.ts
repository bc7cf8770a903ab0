import { type MergedVersions, shownConflicts } from '@pelmor/document';

self.onmessage = ({ data: [text, versions] }: MessageEvent<[string, MergedVersions]>) => {
  self.postMessage(shownConflicts(text, versions));
};
