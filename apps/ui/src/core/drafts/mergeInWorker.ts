import type { MergedVersions } from '@pelmor/document';

const TIME_LIMIT_MS = 60_000;

/**
 * Merges the versions of a document beside the page, since long ones take seconds. Ours wins the conflicts, unless those of
 * the text `conflicted` are to be shown. Gives nothing for what can't be merged.
 */
export function mergeInWorker(versions: MergedVersions, conflicted?: string): Promise<string | undefined> {
  const worker = new Worker(new URL('./merge.worker.ts', import.meta.url), { type: 'module' });
  let timer: ReturnType<typeof setTimeout>;
  return new Promise<string | undefined>((resolve, reject) => {
    timer = setTimeout(() => resolve(undefined), TIME_LIMIT_MS);
    worker.onmessage = ({ data }: MessageEvent<string | undefined>) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(message));
    worker.postMessage([versions, conflicted]);
  }).finally(() => {
    clearTimeout(timer);
    worker.terminate();
  });
}
