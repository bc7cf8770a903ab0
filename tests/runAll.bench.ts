import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Application } from './harness';
import { median } from './median';
import { request, separator } from './requestDocuments';

const REQUESTS = 150;
const CARDS = '[data-response-panel] article';

/** In the page: the time from a click until a condition holds and the page has drawn, and the longest task meanwhile. */
const WATCH = `
  window.longestTask = 0;
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) longestTask = Math.max(longestTask, duration);
  }).observe({ type: 'longtask' });
  window.timed = async (name, isDone) => {
    const start = performance.now();
    [...document.querySelectorAll('button')].find((one) => (one.ariaLabel ?? one.textContent) === name).click();
    do await new Promise(requestAnimationFrame); while (!isDone());
    return performance.now() - start;
  }`;

/** Run All over many small requests, and opening all of their cards. */
export default async function measure() {
  let answers = 0;
  const server = createServer((_request, response) => {
    const headers = { 'Content-Type': 'application/json' };
    response.writeHead(200, `Answer ${++answers}`, headers).end('{"answer":"small"}');
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const section = (_: unknown, index: number) =>
    separator(`R${index}`) + request('GET', `127.0.0.1:${port}/${index}`);
  const application = await Application.start({
    files: { 'all.pelm': `Send these.\n\n${Array.from({ length: REQUESTS }, section).join('')}` },
  });
  const { page } = application;
  try {
    await (await application.open('all.pelm')).getByText('Send these.').click();
    await page.evaluate(WATCH);
    await page.waitForTimeout(1000);
    const times = [];
    for (let round = 1; round <= 5; round++) {
      // The old answers stay until the new ones are drawn.
      times.push(
        await page.evaluate<number>(`timed('Run All', () => document.querySelectorAll('${CARDS}')[${REQUESTS - 1}]
          ?.textContent.includes('Answer ${round * REQUESTS}'))`),
      );
      await page.getByRole('button', { name: 'Run All' }).waitFor();
      await page.waitForTimeout(1000);
    }
    await page.evaluate('longestTask = 0');
    await page.evaluate(`timed('Expand all requests', () =>
      document.querySelectorAll('${CARDS} [aria-expanded="true"]').length >= ${REQUESTS})`);
    await page.waitForTimeout(1000);
    const longest = await page.evaluate<number>('longestTask');
    return [
      { what: `Run All over ${REQUESTS} requests`, measured: median(times), limit: 1000, unit: 'ms' },
      { what: `the longest task when ${REQUESTS} cards open`, measured: longest, limit: 100, unit: 'ms' },
    ];
  } finally {
    await application.close();
    server.close();
  }
}
