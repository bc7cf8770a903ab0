import type { Page } from 'playwright-core';
import { Application } from '../../../../../tests/harness';

const LINES_OF_5_MB = 180_000;
const KEYS = 100;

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

export default async function measure() {
  const lines = Array.from({ length: LINES_OF_5_MB }, (_, index) => `  key${index}: some value here\n`);
  const application = await Application.start({ files: { 'large.yaml': lines.join('') } });
  const { page } = application;
  try {
    const large = await application.open('large.yaml');
    await page.getByText('Loading…').waitFor({ state: 'detached' });
    await page.getByText('Applying highlighting').waitFor({ state: 'detached' });
    await large.focus();
    const keys: number[] = [];
    for (let count = 0; count < KEYS; count += 1) keys.push(await typeKey(page));
    return [{ what: 'a key in a file of 5 MB', measured: median(keys), limit: 16, unit: 'ms' }];
  } finally {
    await application.close();
  }
}
