import type { Diagnostic } from '@codemirror/lint';
import type { Text } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import type { LintRequest } from './lintOpenApi.worker';
import type { TextProblem } from './lintOpenApiText';

type Waiting = (problems: TextProblem[]) => void;

/** The rules take a while to load and to run, so they live beside the page. */
let worker: Worker | null = null;
let lastId = 0;
const waiting = new Map<number, Waiting>();

function startWorker(): Worker {
  const started = new Worker(new URL('./lintOpenApi.worker.ts', import.meta.url), { type: 'module' });
  started.onmessage = ({ data: { id, problems } }: MessageEvent<{ id: number; problems: TextProblem[] }>) => {
    waiting.get(id)?.(problems);
    waiting.delete(id);
  };
  started.onerror = ({ message }) => {
    console.error('API descriptions are not checked:', message);
    for (const finish of waiting.values()) finish([]);
    waiting.clear();
  };
  return started;
}

function lint(text: string, knownTargets: string[]): Promise<TextProblem[]> {
  worker ??= startWorker();
  lastId += 1;
  const request: LintRequest = { id: lastId, text, knownTargets };
  return new Promise((resolve) => {
    waiting.set(request.id, resolve);
    worker?.postMessage(request);
  });
}

/** The rules put what has no place at character -1. */
function offsetOf(doc: Text, { line, character }: TextProblem['start']): number {
  const { from, to } = doc.line(Math.min(line + 1, doc.lines));
  return Math.min(from + Math.max(0, character), to);
}

/** What is wrong with the API description in an editor. */
export async function lintOpenApiDocument(view: EditorView, knownTargets: string[]): Promise<Diagnostic[]> {
  const { doc } = view.state;
  const problems = await lint(doc.toString(), knownTargets);
  return problems.map(({ message, start, end }) => ({
    from: offsetOf(doc, start),
    to: end ? offsetOf(doc, end) : doc.length,
    message,
    severity: 'error',
  }));
}
