import type { Page } from 'playwright-core';
import { Application } from '../../../../../tests/harness';

const LINES_OF_5_MB = 180_000;
const KEYS = 100;
const SWITCHES = 20;
const TABS = 500;

const median = (times: number[]): number =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

/** The page's own work for a key: taking it in, and the frame that draws it. */
const typeKey = (page: Page): Promise<number> =>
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

const switchTab = (page: Page, name: string): Promise<number> =>
  page.evaluate(`new Promise((resolve) => {
    const start = performance.now();
    document.querySelector('[role=tab][title$="/${name}"]').click();
    requestAnimationFrame(function look() {
      const isShown = document.querySelector('[role=tabpanel][aria-label="${name}"]:not([inert])');
      if (isShown) resolve(performance.now() - start);
      else requestAnimationFrame(look);
    });
  })`);

/** Opens files from the explorer and closes them again, one after the other. */
const openAndClose = (page: Page, times: number): Promise<void> =>
  page.evaluate(`(async () => {
    const until = (look) => new Promise((resolve) => {
      requestAnimationFrame(function check() {
        const found = look();
        if (found) resolve(found);
        else requestAnimationFrame(check);
      });
    });
    const find = (selector) => until(() => document.querySelector(selector));
    for (let count = 0; count < ${times}; count += 1) {
      const name = ['one.ts', 'two.json', 'three.md'][count % 3];
      (await find('[role=treeitem][data-path$="/' + name + '"]')).click();
      await find('[role=tabpanel][aria-label="' + name + '"] .cm-content');
      (await find('[aria-label="Close ' + name + '"]')).click();
      await until(() => !document.querySelector('[role=tabpanel]'));
    }
  })()`);

async function usedMemory(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize;
}

export default async function measure() {
  const lines = Array.from({ length: LINES_OF_5_MB }, (_, index) => `  key${index}: some value here\n`);
  const files = {
    'large.yaml': lines.join(''),
    'one.ts': 'const a = 1;\n'.repeat(2000),
    'two.json': '{"a": 1}',
    'three.md': '# Title',
  };
  const application = await Application.start({ files });
  const { page } = application;
  try {
    const large = await application.open('large.yaml');
    await page.getByText('Loading…').waitFor({ state: 'detached' });
    await page.waitForTimeout(3000);
    await large.focus();
    const keys: number[] = [];
    for (let count = 0; count < KEYS; count += 1) keys.push(await typeKey(page));

    await application.open('one.ts');
    await application.open('two.json');
    const switches: number[] = [];
    for (let count = 0; count < SWITCHES; count += 1) {
      switches.push(await switchTab(page, ['one.ts', 'two.json', 'large.yaml'][count % 3] ?? ''));
    }
    for (const name of Object.keys(files)) {
      if (name !== 'three.md') await page.getByLabel(`Close ${name}`).dispatchEvent('click');
    }
    await application.answer("Don't Save");
    await page.getByRole('tabpanel').waitFor({ state: 'detached' });
    await openAndClose(page, 20);
    const before = await usedMemory(page);
    await openAndClose(page, TABS);
    const after = await usedMemory(page);
    return [
      { what: 'a key in a file of 5 MB', measured: median(keys), limit: 16, unit: 'ms' },
      { what: 'a change between open tabs', measured: median(switches), limit: 50, unit: 'ms' },
      { what: `the memory after ${TABS} tabs`, measured: (after / before) * 100, limit: 120, unit: '%' },
    ];
  } finally {
    await application.close();
  }
}
