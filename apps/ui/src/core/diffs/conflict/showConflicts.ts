import type { MergedVersions } from '@pelmor/document';

/** After that, the conflicts show as git has left them. */
const TIME_LIMIT_MS = 60_000;

function mergeInWorker(text: string, versions: MergedVersions): Promise<string> {
  const worker = new Worker(new URL('./showConflicts.worker.ts', import.meta.url), { type: 'module' });
  let timer: ReturnType<typeof setTimeout>;
  return new Promise<string>((resolve, reject) => {
    timer = setTimeout(() => resolve(text), TIME_LIMIT_MS);
    worker.onmessage = ({ data }: MessageEvent<string>) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(message));
    worker.postMessage([text, versions]);
  }).finally(() => {
    clearTimeout(timer);
    worker.terminate();
  });
}

let last: { asked: string; shown: Promise<string> } | undefined;

/**
 * `shownConflicts` in a worker, since long documents take seconds to merge. A tab asks again after every change in its
 * repository, so the last answer stays.
 */
export function showConflicts(text: string, versions: MergedVersions | undefined): Promise<string> {
  if (!versions) return Promise.resolve(text);
  const asked = JSON.stringify([text, versions]);
  if (last?.asked !== asked) {
    const shown = mergeInWorker(text, versions).catch((failure) => {
      console.error('The conflicts show as git has left them:', failure);
      last = undefined;
      return text;
    });
    last = { asked, shown };
  }
  return last.shown;
}
