import { spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { findBrowser } from '../packages/shell/src/chromium/findBrowser.mjs';
import { Application } from './harness';

const RUNS = 5;
const median = (numbers: number[]): number =>
  numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)] ?? 0;

/** When the page first showed something, in milliseconds of the clock. */
const firstPaint = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    for (;;) {
      const paint = performance.getEntriesByName('first-contentful-paint')[0];
      if (paint) return performance.timeOrigin + paint.startTime;
      await new Promise((done) => setTimeout(done, 5));
    }
  });

/** The floor: the browser alone, opening an app window with one word. */
async function startEmptyWindow(): Promise<number> {
  const server = createServer((_request, response) => response.end('<p>Empty</p>'));
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const profile = await mkdtemp(join(tmpdir(), 'pelmor-floor-'));
  const start = Date.now();
  const browser = spawn(findBrowser(), [
    `--user-data-dir=${profile}`,
    '--headless',
    '--remote-debugging-port=0',
    '--no-first-run',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    `--app=http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
  ]);
  let port = '';
  while (!port) {
    await wait(10);
    port = (await readFile(join(profile, 'DevToolsActivePort'), 'utf8').catch(() => '')).split('\n')[0] ?? '';
  }
  const connection = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  let page: Page | undefined;
  while (!page) {
    await wait(5);
    page = connection.contexts()[0]?.pages()[0];
  }
  const painted = await firstPaint(page);
  browser.kill();
  await new Promise((done) => browser.once('exit', done));
  server.close();
  await rm(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  return painted - start;
}

async function startWorkbench(): Promise<number> {
  const application = await Application.start();
  const painted = await firstPaint(application.page);
  const taken = painted - application.startedAt;
  await application.close();
  return taken;
}

/** In the page: shows two documents in turn, and gives the time until each is there. */
const SWITCH_TABS = `(async () => {
  const times = [];
  for (let round = 0; round < 30; round++) {
    const name = round % 2 ? 'a.json' : 'b.json';
    const start = performance.now();
    [...document.querySelectorAll('[role=tab]')].find((tab) => tab.textContent === name).click();
    while (document.querySelector('[role=tabpanel]:not([inert])')?.ariaLabel !== name) {
      await new Promise(requestAnimationFrame);
    }
    times.push(performance.now() - start);
    await new Promise((done) => setTimeout(done, 50));
  }
  return times;
})()`;

/** In the page: opens a document and closes it again, so many times. */
const openAndClose = (times: number) => `(async () => {
  const closeButton = () => document.querySelector('[aria-label="Close untitled.pelm"]');
  const until = async (look) => { while (!look()) await new Promise((done) => setTimeout(done, 2)); };
  for (let round = 0; round < ${times}; round++) {
    document.querySelector('[aria-label="New Pelmor File"]').click();
    await until(() => document.querySelector('#main-editor [role=tabpanel][aria-label="untitled.pelm"]'));
    closeButton().click();
    await until(() => !closeButton());
  }
})()`;

async function usedMemory(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize;
}

async function measureTabs() {
  const application = await Application.start({ files: { 'a.json': '{ "a": 1 }', 'b.json': '{ "b": 2 }' } });
  const { page } = application;
  await application.open('a.json');
  await application.open('b.json');
  const times = await page.evaluate<number[]>(SWITCH_TABS);
  await page.evaluate(openAndClose(20));
  const before = await usedMemory(page);
  await page.evaluate(openAndClose(500));
  const after = await usedMemory(page);
  await application.close();
  return { switching: median(times), growth: (after / before - 1) * 100 };
}

export default async function measure() {
  const floors: number[] = [];
  const starts: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    floors.push(await startEmptyWindow());
    starts.push(await startWorkbench());
  }
  const { switching, growth } = await measureTabs();
  return [
    { what: 'showing another open tab', measured: switching, limit: 50, unit: 'ms' },
    { what: 'memory that 500 tabs leave behind', measured: growth, limit: 20, unit: '%' },
    {
      what: 'start to a usable window, next to an empty window of the browser',
      measured: median(starts) / median(floors),
      limit: 1.5,
      unit: '×',
    },
  ];
}
