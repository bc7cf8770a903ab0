/*
 * Has a worker turn a source into an import plan, and reads on the page's side the further files
 * that the worker asks for. Each such request brings its own port, on which the text or the reason
 * for a failure goes back. The worker is terminated however the promise ends.
 */
import { messageOf } from '@pelmor/sdk';
import type { ImportPlan } from './ImportPlan';
import type { FileAnswer, PlanOrder, WorkerMessage } from './planWorker';
import startWorker from './planWorker?startWorker';
import type { ReadFile } from './readers/openapi/resolveReferences';

export async function planInWorker(
  order: PlanOrder,
  readFile: ReadFile,
  signal: AbortSignal,
): Promise<ImportPlan> {
  const worker = await startWorker();
  return new Promise<ImportPlan>((resolve, reject) => {
    // Throwing inside the executor rejects the promise, so a worker started for an import that is
    // already cancelled is still terminated.
    signal.throwIfAborted();
    signal.addEventListener('abort', () => reject(signal.reason));
    worker.onerror = ({ message }) => reject(new Error(message || 'The reader could not be started.'));
    worker.onmessage = async ({ data, ports: [port] }: MessageEvent<WorkerMessage>) => {
      if ('plan' in data) return resolve(data.plan);
      if ('problem' in data) return reject(new Error(data.problem));
      const answer: FileAnswer = await readFile(data.file).then(
        (text) => ({ text }),
        (failure) => ({ problem: messageOf(failure) }),
      );
      port?.postMessage(answer);
    };
    worker.postMessage(order);
  }).finally(() => worker.terminate());
}
