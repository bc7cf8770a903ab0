/*
 * Answers a pair of texts with their differing stretches, counted in lines, off the page's thread.
 */
import { diffSequences } from '@pelmor/document';
import { splitLines } from './diffRows';

const TIME_LIMIT_MS = 2000;

self.onmessage = ({ data: [base, compare] }: MessageEvent<[string, string]>) => {
  self.postMessage(diffSequences(splitLines(base), splitLines(compare), { timeout: TIME_LIMIT_MS }));
};
