/*
 * Sums up specs in a worker and posts each summary in the order received, since the receiver
 * matches them by count.
 */
import { summarizeOpenApiSpec } from './summarizeOpenApiSpec';
import type { SpecText } from './summarizeSpecs';

self.onmessage = ({ data: specs }: MessageEvent<SpecText[]>) => {
  for (const { path, text } of specs) self.postMessage(summarizeOpenApiSpec(path, text));
};
