import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import { findBrowser } from './findBrowser.mjs';

const CORE = join(import.meta.dirname, '../../../../apps/desktop/dist/main.js');
const STARTS = 7;

interface Started {
  milliseconds: number;
  process: ChildProcess;
  browser: Browser;
  page: Page;
}

const median = (values: number[]): number =>
  values.sort((left, right) => left - right)[Math.floor(values.length / 2)] ?? 0;

/** From nothing to a window that shows what is looked for. */
async function start(profile: string, shown: string, run: () => ChildProcess): Promise<Started> {
  const portFile = join(profile, 'DevToolsActivePort');
  await rm(portFile, { force: true });
  const from = performance.now();
  const process = run();
  let port = '';
  while (!port) {
    await wait(2);
    port = (await readFile(portFile, 'utf8').catch(() => '')).split('\n')[0] ?? '';
  }
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  browser.contexts()[0]?.on('dialog', () => {});
  let page = browser.contexts()[0]?.pages()[0];
  while (!page) {
    await wait(2);
    page = browser.contexts()[0]?.pages()[0];
  }
  await page.waitForSelector(shown);
  return { milliseconds: performance.now() - from, process, browser, page };
}

async function end({ process, browser }: Started): Promise<void> {
  const ended = new Promise((resolve) => process.once('exit', resolve));
  process.kill();
  await ended;
  await browser.close();
}

const callsTakeMs = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const { bridge } = globalThis as unknown as { bridge: { getVersion(): Promise<string> } };
    const times: number[] = [];
    for (let call = 0; call < 1000; call += 1) {
      const from = performance.now();
      await bridge.getVersion();
      times.push(performance.now() - from);
    }
    return times.sort((left, right) => left - right)[500] ?? 0;
  });

async function memoryOf({ pid }: ChildProcess): Promise<number> {
  const status = await readFile(`/proc/${pid}/status`, 'utf8');
  return Number(/VmRSS:\s+(\d+)/.exec(status)?.[1]) / 1000;
}

export default async function measure() {
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-bench-'));
  const root = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  const emptyWindow = () =>
    spawn(
      findBrowser(),
      [
        ...root,
        ...['--headless', '--remote-debugging-port=0', '--no-first-run'],
        `--user-data-dir=${join(folder, 'empty')}`,
        '--app=data:text/html,<p>empty</p>',
      ],
      { stdio: 'ignore' },
    );
  const env = {
    ...process.env,
    HOME: folder,
    PELMOR_USER_DATA: folder,
    PELMOR_HEADLESS: '1',
    PELMOR_DEBUG_PORT: '0',
  };
  const application = () => spawn(process.execPath, [CORE], { env, stdio: 'ignore' });

  const empty: number[] = [];
  const ours: number[] = [];
  let call = 0;
  let memory = 0;
  // The first start of each makes its profile and doesn't count.
  for (let round = 0; round <= STARTS; round += 1) {
    const floor = await start(join(folder, 'empty'), 'p', emptyWindow);
    await end(floor);
    const started = await start(join(folder, 'browser'), '#main-editor', application);
    if (round > 0) {
      empty.push(floor.milliseconds);
      ours.push(started.milliseconds);
    }
    if (round === STARTS) {
      memory = await memoryOf(started.process);
      call = await callsTakeMs(started.page);
    }
    await end(started);
  }
  await rm(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
  return [
    {
      what: `start to a usable window, to an empty one (${Math.round(median(ours))} to ${Math.round(median(empty))} ms)`,
      measured: median(ours) / median(empty),
      limit: 1.5,
      unit: 'times',
    },
    { what: 'a call over the bridge', measured: call, limit: 1, unit: 'ms' },
    { what: 'memory of the core with an empty window', measured: memory, limit: 120, unit: 'MB' },
  ];
}
