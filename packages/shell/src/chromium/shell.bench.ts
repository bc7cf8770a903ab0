/*
 * Measures how long the application takes to show a usable window, compared with a bare browser
 * window on the same machine, plus the delay of a bridge call and the memory of the core. Each
 * round starts and ends the empty window, then the application, both in profiles below one
 * temporary folder. The page is questioned over the DevTools protocol, whose port the browser
 * writes into its profile. The medians become a ratio, so that a slow machine doesn't by itself
 * break the limit.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { median } from '../../../../tests/median';
import { findBrowser } from './findBrowser.mjs';

const CORE = join(import.meta.dirname, '../../../../apps/desktop/dist/main.js');
const STARTS = 9;
const SETTLED = 1500;
const hasDisplay = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

/**
 * Opens a socket for one question and takes the first message as its answer. Because of
 * awaitPromise, an expression that gives a promise is answered with its settled value. A reply
 * without a result value gives undefined, which start takes as a reason to ask again.
 */
async function evaluate(address: string, expression: string): Promise<unknown> {
  const socket = new WebSocket(address);
  const answer = await new Promise<string>((resolve, reject) => {
    const params = { expression, awaitPromise: true, returnByValue: true };
    socket.on('open', () => socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params })));
    socket.on('message', (text) => resolve(String(text)));
    socket.on('error', reject);
  });
  socket.close();
  return JSON.parse(answer).result?.result?.value;
}

async function pageIn(profile: string): Promise<string> {
  for (;;) {
    const [port] = (await readFile(join(profile, 'DevToolsActivePort'), 'utf8').catch(() => '')).split('\n');
    const list = port ? await fetch(`http://127.0.0.1:${port}/json/list`).catch(() => null) : null;
    const pages = ((await list?.json()) ?? []) as { url: string; webSocketDebuggerUrl: string }[];
    const page = pages.find(({ url }) => /^(data:|http:\/\/pelmor)/.test(url));
    if (page) return page.webSocketDebuggerUrl;
    await wait(2);
  }
}

interface Started {
  milliseconds: number;
  core: ChildProcess;
  page: string;
}

/** When the largest part of the page was drawn, by the clock that all processes share. */
const DRAWN_AT = `new Promise(async (resolve) => {
  // The splash before the plugins are loaded is no usable window.
  while (location.protocol !== 'data:' && !document.querySelector('#main-editor')) await new Promise(requestAnimationFrame);
  await new Promise((done) => setTimeout(done, 100));
  const seen = new PerformanceObserver((list) => {
    resolve(performance.timeOrigin + list.getEntries().at(-1).startTime);
  });
  seen.observe({ type: 'largest-contentful-paint', buffered: true });
})`;

/** From nothing to a window with its content. */
async function start(profile: string, run: () => ChildProcess): Promise<Started> {
  // A port file from the previous round would send pageIn to a browser that has already ended.
  await rm(join(profile, 'DevToolsActivePort'), { force: true });
  // Time origin plus now gives wall-clock milliseconds, the same scale on which the page reports
  // its drawing, so the two can be subtracted across processes.
  const from = performance.timeOrigin + performance.now();
  const core = run();
  // Whoever asks the page earlier takes part of its time.
  await wait(SETTLED);
  const page = await pageIn(profile);
  // On a busy machine the page may still be loading, and takes the question with it.
  let drawnAt: unknown;
  while (typeof drawnAt !== 'number') drawnAt = await evaluate(page, DRAWN_AT);
  return { milliseconds: drawnAt - from, core, page };
}

async function end({ core }: Started): Promise<void> {
  // Listens before the kill, so that the exit can't be missed. Waiting for it keeps the next start
  // from overlapping with this process.
  const ended = new Promise((resolve) => core.once('exit', resolve));
  core.kill();
  await ended;
}

/**
 * Calls run one after another, each timed alone. The middle of the sorted times is returned, so a
 * few slow calls don't move the result.
 */
const THOUSAND_CALLS = `(async () => {
  const times = [];
  for (let call = 0; call < 1000; call += 1) {
    const from = performance.now();
    await bridge.getVersion();
    times.push(performance.now() - from);
  }
  return times.sort((left, right) => left - right)[500];
})()`;

/**
 * Reads the resident size from /proc, so it works on Linux only. VmRSS is in kilobytes: 98304
 * gives 98.3.
 */
async function memoryOf({ pid }: ChildProcess): Promise<number> {
  const status = await readFile(`/proc/${pid}/status`, 'utf8');
  return Number(/VmRSS:\s+(\d+)/.exec(status)?.[1]) / 1000;
}

/** Measures the clone's build, or the package's `launcher`. */
export default async function measure(launcher?: string) {
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-bench-'));
  const emptyWindow = () =>
    spawn(
      findBrowser(),
      [
        ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
        ...(hasDisplay ? [] : ['--headless']),
        '--remote-debugging-port=0',
        '--no-first-run',
        `--user-data-dir=${join(folder, 'empty')}`,
        '--app=data:text/html,<p>empty</p>',
      ],
      { stdio: 'ignore' },
    );
  // Where it is set, Node reads these certificates at every start: 40 ms that are the machine's, not ours.
  const { NODE_EXTRA_CA_CERTS: _, ...environment } = process.env;
  // HOME and the user data both point into the temporary folder, which keeps the user's own
  // settings out of the measurement and lets start find the profile in its browser subfolder.
  const env = {
    ...environment,
    HOME: folder,
    PELMOR_USER_DATA: folder,
    PELMOR_DEBUG_PORT: '0',
    ...(!hasDisplay && { PELMOR_HEADLESS: '1' }),
  };
  const application = () =>
    spawn(launcher ?? process.execPath, launcher ? [] : [CORE], { env, stdio: 'ignore' });

  const empty: number[] = [];
  const ours: number[] = [];
  let call = 0;
  let memory = 0;
  // Rounds -1 and 0 are warm-up; rounds 1 to 9 fill the two lists.
  for (let round = -1; round <= STARTS; round += 1) {
    const floor = await start(join(folder, 'empty'), emptyWindow);
    await end(floor);
    const started = await start(join(folder, 'browser'), application);
    // The first starts make the profiles, and don't count.
    if (round > 0) {
      empty.push(floor.milliseconds);
      ours.push(started.milliseconds);
    }
    // Memory is read before the thousand calls, which would otherwise add to it.
    if (round === STARTS) {
      memory = await memoryOf(started.core);
      call = Number(await evaluate(started.page, THOUSAND_CALLS));
    }
    await end(started);
  }
  await rm(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
  // With medians of 600 and 400 ms the first result is 1.5, below its limit of 1.7.
  const [window, floor] = [median(ours), median(empty)];
  return [
    {
      what: `start to a usable window, to an empty one (${Math.round(window)} to ${Math.round(floor)} ms)`,
      measured: window / floor,
      limit: 1.7,
      unit: 'times',
    },
    { what: 'a call over the bridge', measured: call, limit: 1, unit: 'ms' },
    { what: 'memory of the core with an empty window', measured: memory, limit: 120, unit: 'MB' },
  ];
}
