import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { hostileTexts, longTexts } from '../../../../../../packages/document/src/scripts/hostileTexts';
import { DocumentDriver } from '../../../../../../tests/DocumentDriver';
import { Application } from '../../../../../../tests/harness';
import { longDocument, testPlugin } from '../../../../../../tests/testPlugin';
import { median, typeKey } from '../editor.bench';

/** Enough that half a second of other work on the machine doesn't decide the median. */
const KEYS = 90;

/** From the click in the explorer to the end of the first frame that shows the document. */
const timeOpening = (page: Page, name: string): Promise<number> =>
  page.evaluate(`new Promise((resolve) => {
    const row = [...document.querySelectorAll('[role=treeitem]')].find((item) => item.textContent === '${name}');
    const start = performance.now();
    row.click();
    const look = () => {
      const text = document.querySelector('[role=tabpanel][aria-label="${name}"] :is(.pelmor-document, .cm-content)');
      if (!text?.textContent) return requestAnimationFrame(look);
      const drawn = new MessageChannel();
      drawn.port1.onmessage = () => resolve(performance.now() - start);
      drawn.port2.postMessage(null);
    };
    look();
  })`);

/** What the processes of the pages hold, by the system's own count. Only Linux tells it this way. */
async function pageMegabytes(page: Page): Promise<number> {
  await page.requestGC();
  const session = await page.context().browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await session?.send('SystemInfo.getProcessInfo')) ?? {};
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(
      async ({ id }) =>
        Number(/VmRSS:\s*(\d+)/.exec(await readFile(`/proc/${id}/status`, 'utf8'))?.[1]) / 1024,
    );
  return Math.max(...(await Promise.all(sizes)));
}

/** Three copies of each, since a text that was read before opens at once. */
const COPIES = [0, 1, 2];
const longFiles = Object.entries(longTexts).map(([what, textOf], index) => ({
  what,
  text: textOf(1),
  names: COPIES.map((copy) => `endless-${index}-${copy}.pelm`),
}));

/** Medians of the time until such a document shows, and of the longest task meanwhile. */
async function measureLong(page: Page, names: string[]): Promise<[opening: number, task: number]> {
  const openings: number[] = [];
  const tasks: number[] = [];
  for (const name of names) {
    await page.waitForTimeout(500);
    await page.evaluate(`window.longest = 0;
      window.observer ??= new PerformanceObserver((list) => {
        for (const { duration } of list.getEntries()) window.longest = Math.max(window.longest, duration);
      }).observe({ type: 'longtask' }) ?? true`);
    openings.push(await timeOpening(page, name));
    await page.waitForTimeout(500);
    tasks.push(await page.evaluate<number>('window.longest'));
  }
  return [median(openings), median(tasks)];
}

export default async function measure() {
  const names = Array.from({ length: 10 }, (_, index) => `long-${index}.pelm`);
  const files = Object.fromEntries([
    ...names.map((name) => [name, longDocument(500)]),
    ...Object.values(hostileTexts).map((text, index) => [`hostile-${index}.pelm`, `${text}\n\nLast\n`]),
    ...longFiles.flatMap(({ names: copies, text }) => copies.map((name) => [name, text])),
    ['.pelmor/env-public.yaml', 'local: { variables: { baseUrl: "http://one", orderId: "7" } }'],
  ]);
  const application = await Application.start({ plugins: testPlugin, files });
  const { page } = application;
  const rows: { what: string; measured: number; limit: number; unit: string }[] = [];
  const add = (what: string, measured: number, limit: number, unit = 'ms') =>
    rows.push({ what, measured, limit, unit });
  try {
    await page.getByRole('treeitem', { name: 'long-0.pelm' }).waitFor();
    const openings: number[] = [];
    for (const name of names) {
      await page.waitForTimeout(500);
      openings.push(await timeOpening(page, name));
    }
    add('opening 500 blocks', median(openings), 500);
    add('the page with ten of them open', await pageMegabytes(page), 600, 'MB');

    const { text } = await DocumentDriver.open(application, 'long-9.pelm');
    const places = {
      prose: ':scope > p',
      'a cell': '[data-type=headers-table]',
      code: '[data-type=test_body]',
    };
    for (const [kind, selector] of Object.entries(places)) {
      for (const [where, share] of Object.entries({ top: 0, middle: 0.5, end: 0.99 })) {
        const blocks = text.locator(selector);
        const target = blocks.nth(Math.floor((await blocks.count()) * share));
        await target.scrollIntoViewIfNeeded();
        await (kind === 'prose' ? target : target.locator('td p, .cm-content').first()).click();
        const keys: number[] = [];
        for (let count = 0; count < KEYS; count += 1) keys.push(await typeKey(page));
        const hasLanded = (await target.textContent())?.includes('x'.repeat(KEYS));
        add(`a key in ${kind}, at the ${where}`, hasLanded ? median(keys) : Number.NaN, 16);
      }
    }

    for (const [index, name] of Object.keys(hostileTexts).entries()) {
      add(`opening ${name}`, await timeOpening(page, `hostile-${index}.pelm`), 500);
      const document = await DocumentDriver.open(application, `hostile-${index}.pelm`);
      await document.type('x');
      const start = performance.now();
      await document.save();
      add(`saving ${name}`, performance.now() - start, 500);
    }
    for (const { what, names: copies } of longFiles) {
      const [opening, task] = await measureLong(page, copies);
      add(`opening ${what}`, opening, 2000);
      add(`the longest task of that`, task, 300);
    }
    return rows;
  } finally {
    await application.close();
  }
}
