import type { MergedVersions } from '@pelmor/document';
import type { MergeKind } from './merge.worker';

const TIME_LIMIT_MS = 60_000;

/**
 * Merges the versions of a file beside the page, since long ones take seconds. In a document ours wins the conflicts, unless
 * those of the text `conflicted` are to be shown. Gives nothing for what can't be merged.
 */
export function mergeInWorker(
  kind: MergeKind,
  versions: MergedVersions,
  conflicted?: string,
): Promise<string | undefined> {
  const worker = new Worker(new URL('./merge.worker.ts', import.meta.url), { type: 'module' });
  let timer: ReturnType<typeof setTimeout>;
  return new Promise<string | undefined>((resolve, reject) => {
    timer = setTimeout(() => resolve(undefined), TIME_LIMIT_MS);
    worker.onmessage = ({ data }: MessageEvent<string | undefined>) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(message));
    worker.postMessage([kind, versions, conflicted]);
  }).finally(() => {
    clearTimeout(timer);
    worker.terminate();
  });
}
