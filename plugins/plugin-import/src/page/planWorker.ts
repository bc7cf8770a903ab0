// A stranger's file is read here, away from the page: it can neither block the window nor change its objects.
import { messageOf } from '@pelmor/sdk';
import type { ImportPlan } from './ImportPlan';
import { readCollection, type Source } from './readers/readCollection';
import { planImport } from './writer/planImport';

export interface PlanOrder {
  source: Source;
  existing: string[];
}
export type FileAnswer = { text: string } | { problem: string };
/** A `file` is answered with a `FileAnswer` on the message's port. */
export type WorkerMessage = { plan: ImportPlan } | { problem: string } | { file: string };

// The resolver of `$ref`s asks for Node's `Buffer`.
Object.assign(globalThis, { Buffer: { isBuffer: () => false } });

const tell = (message: WorkerMessage, transfer: Transferable[] = []) => postMessage(message, { transfer });

const readFile = (file: string) =>
  new Promise<string>((resolve, reject) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = ({ data }: MessageEvent<FileAnswer>) =>
      'text' in data ? resolve(data.text) : reject(new Error(data.problem));
    tell({ file }, [port2]);
  });

addEventListener('message', async ({ data: { source, existing } }: MessageEvent<PlanOrder>) => {
  try {
    tell({ plan: planImport(await readCollection(source, readFile), existing) });
  } catch (failure) {
    tell({ problem: messageOf(failure) });
  }
});
