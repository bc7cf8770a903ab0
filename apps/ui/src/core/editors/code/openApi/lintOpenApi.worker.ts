import { lintOpenApiText } from './lintOpenApiText';

export interface LintRequest {
  id: number;
  text: string;
  knownTargets: string[];
}

self.onmessage = async ({ data: { id, text, knownTargets } }: MessageEvent<LintRequest>) => {
  self.postMessage({ id, problems: await lintOpenApiText(text, knownTargets) });
};
