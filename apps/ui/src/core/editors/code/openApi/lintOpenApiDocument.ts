import type { Diagnostic } from '@codemirror/lint';
import type { Text } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { enqueue } from '@pelmor/contract';
import type { LintRequest } from './lintOpenApi.worker';
import type { TextProblem } from './lintOpenApiText';

/** A few lines of YAML aliases can expand without end; long descriptions get more time. */
const timeLimit = (text: string): number => 8000 + text.length / 20;
const START = { line: 0, character: 0 };
const TIMED_OUT: TextProblem = {
  message: 'Checking this file took too long and was stopped.',
  start: START,
  end: START,
};

/** The rules take a while to load and to run, so they live beside the page. */
let worker: Promise<Worker> | null = null;

/** Its first message says that the rules are loaded: on a busy machine that takes longer than a text may. */
function startWorker(): Promise<Worker> {
  const started = new Worker(new URL('./lintOpenApi.worker.ts', import.meta.url), { type: 'module' });
  return new Promise((resolve, reject) => {
    started.onmessage = () => resolve(started);
    started.onerror = ({ message }) => reject(new Error(message));
  });
}

async function lint(request: LintRequest): Promise<TextProblem[]> {
  worker ??= startWorker();
  try {
    const running = await worker;
    return await new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        running.terminate();
        worker = null;
        resolve([TIMED_OUT]);
      }, timeLimit(request.text));
      running.onmessage = ({ data }: MessageEvent<TextProblem[]>) => {
        clearTimeout(timer);
        resolve(data);
      };
      running.onerror = ({ message }) => {
        clearTimeout(timer);
        running.terminate();
        reject(new Error(message));
      };
      running.postMessage(request);
    });
  } catch (failure) {
    console.error('API descriptions are not checked:', failure);
    worker = null;
    return [];
  }
}

/** The rules put what has no place at character -1. */
function offsetOf(doc: Text, { line, character }: TextProblem['start']): number {
  const { from, to } = doc.line(Math.min(line + 1, doc.lines));
  return Math.min(from + Math.max(0, character), to);
}

/** What is wrong with the API description in an editor. */
export async function lintOpenApiDocument(view: EditorView, knownTargets: string[]): Promise<Diagnostic[]> {
  const { doc } = view.state;
  // One text at a time, so that a timeout hits the one that caused it.
  const problems = await enqueue('API descriptions', async () =>
    view.state.doc === doc ? lint({ text: doc.toString(), knownTargets }) : [],
  );
  return problems.map(({ message, start, end }) => ({
    from: offsetOf(doc, start),
    to: end ? offsetOf(doc, end) : doc.length,
    message,
    severity: 'error',
  }));
}
