/*
 * Tests an expression in a worker of its own, which is ended after the answer, an error or the
 * time limit.
 */
import { PATTERN_LIMIT_MS, type TestPattern, tooSlow } from '../shared/assertionOperators';
import startWorker from './patternWorker?startWorker';

/** In a worker, since an expression can't be ended in the page. */
export const testPattern: TestPattern = async (pattern, text) => {
  const worker = await startWorker();
  let timer: ReturnType<typeof setTimeout> | undefined;
  return new Promise<boolean>((resolve, reject) => {
    worker.onerror = ({ message }) => reject(new Error(message));
    worker.onmessage = ({ data }: MessageEvent<boolean | 'ready'>) => {
      if (data !== 'ready') return resolve(data);
      // The time counts from `ready`, so that loading the worker uses up none of it.
      timer = setTimeout(() => reject(tooSlow()), PATTERN_LIMIT_MS);
      worker.postMessage([pattern, text]);
    };
  }).finally(() => {
    clearTimeout(timer);
    // Rejecting alone would leave a slow expression running.
    worker.terminate();
  });
};
