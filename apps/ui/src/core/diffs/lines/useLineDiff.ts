import type { Stretch } from '@pelmor/document';
import { useEffect, useState } from 'react';
import { splitLines } from './diffRows';

export interface LineDiff {
  stretches: Stretch[];
  lines: Record<'base' | 'compare', string[]>;
}

const startWorker = () => new Worker(new URL('./diffLines.worker.ts', import.meta.url), { type: 'module' });
let spare: Worker | undefined;

/** A worker takes about as long to start as the texts to load. Gives back what ends it if no diff has used it. */
export function prepareLineDiff(): () => void {
  spare ??= startWorker();
  return () => {
    spare?.terminate();
    spare = undefined;
  };
}

/** Compares in a worker that ends with its answer or its view. The last diff stays until the next is there. */
export function useLineDiff(base: string, compare: string): LineDiff | Error | undefined {
  const [diff, setDiff] = useState<LineDiff | Error>();
  useEffect(() => {
    const worker = spare ?? startWorker();
    spare = undefined;
    worker.postMessage([base, compare]);
    const lines = { base: splitLines(base), compare: splitLines(compare) };
    worker.onmessage = ({ data: stretches }: MessageEvent<Stretch[]>) => {
      worker.terminate();
      setDiff({ stretches, lines });
    };
    worker.onerror = ({ message }) => setDiff(new Error(message));
    return () => worker.terminate();
  }, [base, compare]);
  return diff;
}
