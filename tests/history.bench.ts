/*
 * Measures what the history costs in the running application: the time it adds to showing a
 * response, and how fast a global list of 10,000 entries opens, searches and scrolls. WATCH has to
 * be evaluated in the page before timeUntil is used, since it defines the painted function there.
 * The entries to start from are written straight into the project's history folder. Each of the
 * two measurements starts and closes its own application, and their rows of measured value and
 * limit are joined at the end.
 */
import { once } from 'node:events';
import { mkdir, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { historyFileName } from '../apps/desktop/src/history/historyFileName';
import { Application } from './harness';
import { median } from './median';
import { request } from './requestDocuments';

/**
 * One copy has 54 characters, so this is 9,450 characters of text. It ends in a comma, which is
 * why the server puts a last value and a bracket behind it to get valid JSON.
 */
const FILLING = '{"name":"Item","note":"A text of an ordinary length"},'.repeat(175);

/** In the page: the time from the last key or click to the frame in which an element holds a text. */
const WATCH = `
  for (const type of ['keydown', 'click']) addEventListener(type, (event) => { window.actedAt = event.timeStamp; }, true);
  window.painted = async (selector, text) => {
    do await new Promise(requestAnimationFrame); while (!document.querySelector(selector)?.textContent.includes(text));
    await new Promise((done) => { const { port1, port2 } = new MessageChannel(); port1.onmessage = done; port2.postMessage(0); });
    return performance.now() - actedAt;
  }`;

/**
 * Scrolls 12,000 pixels in 120 steps, one for each animation frame, and gives the time between
 * each frame and the one before it.
 */
const SCROLL = `(async () => {
  const frames = [];
  for (let step = 0, last = await new Promise(requestAnimationFrame); step < 120; step++) {
    document.querySelector('[data-history-list]').scrollTop += 100;
    const now = await new Promise(requestAnimationFrame);
    frames.push(now - last);
    last = now;
  }
  return frames;
})()`;

/**
 * The watch starts before the action, so a quick answer can't be missed. The text must not be in
 * the element yet: otherwise the watch ends at the next frame and counts from an earlier key or
 * click. The action itself has to cause a keydown or a click, as nothing else sets the start time.
 */
async function timeUntil(
  page: Page,
  selector: string,
  text: string,
  act: () => Promise<void>,
): Promise<number> {
  // Without void the expression would give the promise, and evaluate would wait for it before the
  // action has happened.
  await page.evaluate(
    `void (window.waiting = painted(${JSON.stringify(selector)}, ${JSON.stringify(text)}))`,
  );
  await act();
  return page.evaluate('waiting');
}

/**
 * Index 0 is the newest entry and each further one is a second older. An existing history file of
 * the same document is overwritten.
 */
async function writeHistory(project: string, name: string, count: number): Promise<void> {
  const [folder, filePath] = [join(project, '.pelmor/history'), join(project, name)];
  const entries = Array.from({ length: count }, (_, index) => ({
    id: `${name} ${index}`,
    timestamp: Date.now() - index * 1000,
    request: { method: 'GET', url: `{{base}}/items/${index}`, headers: [{ key: 'Accept', value: '*/*' }] },
    response: { status: 200, timing: { duration: 12 }, bytesContent: 10_000, headers: [], body: FILLING },
  }));
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, historyFileName(filePath)), JSON.stringify({ filePath, entries }, null, 2));
}

/** Two sends differ by a frame, and large ones by a garbage collection: the medians of a few differ by more than the limits. */
const [WARM_UP, ROUNDS] = [4, 96];
/** Off, on, on, off, on, off, off, on…: in strict turns, whatever happens at every second send would count for one side. */
const isOnIn = (round: number) => round.toString(2).replaceAll('0', '').length % 2 === 1;

async function measureSending() {
  // Repeated 5,500 times, the filling is about 52 MB. It is built once, before any send, so making
  // it isn't in the measured times.
  const rest = Buffer.from(`${FILLING.repeat(5500)}0]`);
  // Numbers the answers, so that the text waited for can't come from the previous one. The dot
  // behind the number keeps "number 1." from matching "number 12.".
  let count = 0;
  const server = createServer(({ url }, response) => {
    response.writeHead(200, { 'Content-Type': 'application/json' }).write(`["number ${++count}.",`);
    response.end(url === '/large' ? rest : '0]');
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const document = (path: string) =>
    `Send this.\n\n${request('GET', `127.0.0.1:${(server.address() as AddressInfo).port}/${path}`)}`;
  const application = await Application.start({
    files: { 'small.pelm': document('small'), 'large.pelm': document('large') },
  });
  const { page } = application;
  const rows = [];
  try {
    await page.evaluate(WATCH);
    for (const [size, limit] of [
      ['small', 5],
      ['large', 20],
    ] as const) {
      await writeHistory(application.project ?? '', `${size}.pelm`, 500);
      await (await application.open(`${size}.pelm`)).getByText('Send this.').click();
      const [off, on]: [number[], number[]] = [[], []];
      for (let round = -WARM_UP; round < ROUNDS; round++) {
        // Turns 0 to 3 are the warm-up. The measured turns 4 to 99 hold 48 with history and 48
        // without.
        const enabled = isOnIn(round + WARM_UP);
        await page.evaluate(`bridge.userSettings.set({ history: { enabled: ${enabled} } })`);
        await page.waitForTimeout(600);
        // The text is put together before the key is pressed, when the server hasn't counted this
        // request yet, hence the 1 added.
        const time = await timeUntil(page, '[data-response-panel]', `number ${count + 1}.`, () =>
          page.keyboard.press('Control+Enter'),
        );
        if (round >= 0) (enabled ? on : off).push(time);
      }
      // A difference of two medians, so it can also be slightly negative.
      rows.push({
        what: `what history adds to a ${size} response`,
        measured: median(on) - median(off),
        limit,
        unit: 'ms',
      });
    }
    return rows;
  } finally {
    await application.close();
    server.close();
  }
}

async function measureBrowsing() {
  const application = await Application.start({
    files: { 'a.pelm': '' },
    settings: { history: { enabled: true } },
  });
  const { page } = application;
  try {
    for (let file = 0; file < 200; file++) await writeHistory(application.project ?? '', `${file}.pelm`, 50);
    await page.evaluate(WATCH);
    const panel = 'section[aria-label="Global History"]';
    // Counts from the same click as the next measurement. It takes the start time only when it
    // ends, so no other key or click may come before it has been awaited.
    await page.evaluate(`void (window.complete = painted('${panel}', '10000 entries'))`);
    const shown = await timeUntil(page, panel, '/items/0', () =>
      page.getByRole('tab', { name: 'Global History' }).click(),
    );
    const complete = await page.evaluate<number>('complete');
    const frames = await page.evaluate<number[]>(SCROLL);
    await page.getByRole('textbox', { name: 'Search history' }).focus();
    const [first, all]: [number[], number[]] = [[], []];
    for (let round = 0; round < 7; round++) {
      // The first letter is in every body and the second in none, so that all of them are read.
      first.push(await timeUntil(page, panel, 'in response', () => page.keyboard.press('x')));
      all.push(await timeUntil(page, panel, 'No matching entries.', () => page.keyboard.press('q')));
      // Empties the search, so that each round starts from the full list. This time is not kept.
      await timeUntil(page, panel, '10000 entries', () => page.keyboard.press('Escape'));
    }
    return [
      { what: 'the newest of 10,000 entries show', measured: shown, limit: 1000, unit: 'ms' },
      { what: 'all of them are listed', measured: complete, limit: 1000, unit: 'ms' },
      { what: 'a key in the search shows matches', measured: median(first), limit: 100, unit: 'ms' },
      {
        what: 'a key in the search finds that nothing matches',
        measured: median(all),
        limit: 100,
        unit: 'ms',
      },
      { what: 'a frame while the list scrolls', measured: median(frames), limit: 17, unit: 'ms' },
    ];
  } finally {
    await application.close();
  }
}

export default async function measure() {
  return [...(await measureSending()), ...(await measureBrowsing())];
}
