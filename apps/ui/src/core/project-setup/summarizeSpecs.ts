import type { SpecSummary } from './summarizeOpenApiSpec';

export interface SpecText {
  path: string;
  text: string;
}

/** For all of them. What takes longer is listed without its endpoints. */
const TIME_LIMIT_MS = 30_000;

/** Reads the specs in a worker, since a megabyte of YAML takes seconds. */
export function summarizeSpecs(specs: SpecText[]): Promise<SpecSummary[]> {
  const summaries = specs.map(({ path }): SpecSummary => ({ path, ops: [], groups: 0 }));
  if (specs.length === 0) return Promise.resolve(summaries);
  const worker = new Worker(new URL('./summarizeSpecs.worker.ts', import.meta.url), { type: 'module' });
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      worker.terminate();
      resolve(summaries);
    };
    const timer = setTimeout(finish, TIME_LIMIT_MS);
    let count = 0;
    worker.onmessage = ({ data }: MessageEvent<SpecSummary>) => {
      summaries[count] = data;
      count += 1;
      if (count === specs.length) finish();
    };
    worker.onerror = ({ message }) => {
      console.error('The API descriptions could not be summed up:', message);
      finish();
    };
    worker.postMessage(specs);
  });
}
