/*
 * Finds the matches of one search by running its regular expression in a worker thread, and turns
 * them into edits with their replacement text. edits posts a text and takes the next message as
 * its answer; messages carry no id, so calls must not overlap. close has to be called at the end,
 * also after TooSlow, because the timeout stops only the waiting and not the worker.
 */
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { buildSearchRegex, type Edit, expandReplacement, type SearchQuery } from './searchPattern';

const TIME_LIMIT_MS = 2000;

/** Answers each text with the start and the groups of every match. */
const WORKER = `
const { parentPort, workerData: { regex, byLine } } = require('node:worker_threads');
parentPort.on('message', (text) => {
  const matches = [];
  let offset = 0;
  for (const piece of byLine ? text.split('\\n') : [text]) {
    const searched = byLine && piece.endsWith('\\r') ? piece.slice(0, -1) : piece;
    for (const match of searched.matchAll(regex)) {
      const start = offset + match.index;
      // Behind the last line break there is no line.
      if (start < text.length || (text && !text.endsWith('\\n'))) matches.push([start, [...match]]);
    }
    offset += piece.length + 1;
  }
  parentPort.postMessage(matches);
});`;

export class TooSlow extends Error {}

/** Runs the user's expression where ripgrep can't be started. In a worker: `(a+)+$` would hold up every window. */
export class Scanner {
  private readonly worker: Worker;

  constructor(private readonly search: SearchQuery) {
    const workerData = { regex: buildSearchRegex(search), byLine: !search.useMultiline };
    this.worker = new Worker(WORKER, { eval: true, workerData });
  }

  async edits(text: string, replacement: string): Promise<Edit[]> {
    this.worker.postMessage(text);
    // Longer texts get more time: 1,000,000 characters allow 2000 + 100 = 2100 ms.
    const signal = AbortSignal.timeout(TIME_LIMIT_MS + Math.round(text.length / 10_000));
    // An error in the worker rejects this as well and is passed on as it is.
    const [matches] = await once(this.worker, 'message', { signal }).catch((failure) => {
      throw signal.aborted ? new TooSlow('The regular expression takes too long. Make it simpler.') : failure;
    });
    // A match of "abc" at 4 becomes an edit from 4 to 7.
    return (matches as [number, string[]][]).map(([start, groups]) => ({
      start,
      end: start + (groups[0]?.length ?? 0),
      text: expandReplacement(replacement, this.search.useRegex, groups),
    }));
  }

  close(): void {
    void this.worker.terminate();
  }
}
