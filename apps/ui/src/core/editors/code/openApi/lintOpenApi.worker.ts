/*
 * Runs lintOpenApiText beside the page, with one answer for each request.
 */
import { lintOpenApiText } from './lintOpenApiText';

export interface LintRequest {
  text: string;
  knownTargets: string[];
}

self.onmessage = async ({ data: { text, knownTargets } }: MessageEvent<LintRequest>) => {
  self.postMessage(await lintOpenApiText(text, knownTargets));
};
// startWorker resolves on this message, so it has to come before any answer.
self.postMessage([]);
