/*
 * Measures how long the page works on a typed key in two large files. Each file is opened in the
 * running application, left to finish loading and highlighting, and then typed into key by key;
 * the median goes into the result beside its limit.
 */
import type { Page } from 'playwright-core';
import { Application } from '../../../../../tests/harness';

/**
 * A line has some 28 characters, so this many make about 5 MB.
 */
const LINES_OF_5_MB = 180_000;
const KEYS = 100;

/**
 * Of an even count this takes the upper middle, the 51st of 100 times; without times it gives 0. A
 * few slow keys hardly move it.
 */
export const median = (times: number[]): number =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

/** The page's own work for a key: taking it in, and the frame that draws it. */
export const typeKey = (page: Page): Promise<number> =>
  page.evaluate(`new Promise((resolve) => {
    let work = 0;
    let frameStart = 0;
    requestAnimationFrame(() => { frameStart = performance.now(); });
    const start = performance.now();
    document.execCommand('insertText', false, 'x');
    // The editor hears of the change in a microtask.
    queueMicrotask(() => queueMicrotask(() => { work = performance.now() - start; }));
    requestAnimationFrame(() => {
      const drawn = new MessageChannel();
      drawn.port1.onmessage = () => resolve(work + performance.now() - frameStart);
      drawn.port2.postMessage(null);
    });
  })`);

const lines = (line: (index: number) => string) =>
  Array.from({ length: LINES_OF_5_MB }, (_, index) => line(index)).join('');

export default async function measure() {
  const files = {
    'large.yaml': lines((index) => `  key${index}: some value here\n`),
    // The import plugin looks at this one's text, and shows its button.
    'large.json': `{"_postman_id": "1",\n${lines((index) => `"key${index}": "some values",\n`)}"item": []}`,
  };
  const application = await Application.start({ files });
  const { page } = application;
  try {
    const results = [];
    for (const name of Object.keys(files)) {
      const large = await application.open(name);
      // Either text may be gone already, which counts as detached. Typing sooner would time the
      // loading as well.
      await page.getByText('Loading…').waitFor({ state: 'detached' });
      await page.getByText('Applying highlighting').waitFor({ state: 'detached' });
      // typeKey inserts at the page's focus, so without this the letters would miss the editor.
      await large.focus();
      const keys: number[] = [];
      // Each key waits for the one before to be drawn, so their times don't mix.
      for (let count = 0; count < KEYS; count += 1) keys.push(await typeKey(page));
      results.push({ what: `a key in ${name}, of 5 MB`, measured: median(keys), limit: 16, unit: 'ms' });
    }
    return results;
  } finally {
    await application.close();
  }
}
