/*
 * Measures how fast responses become readable in the real window, and how much work and memory
 * large ones cost. A local server supplies small numbered bodies and two large ones, while a
 * script placed in the page records key presses, long tasks and the moment a text is painted. The
 * default function returns rows that pair a measured value with its limit and leaves the
 * comparison to its caller. Node and the page share the machine's clock, which is what makes their
 * times comparable.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from 'playwright-core';
import { Application } from './harness';
import { median } from './median';
import { request, separator, table } from './requestDocuments';

const MEGABYTE = 1024 * 1024;
const BODY = '[data-response-panel] .response-body-editor';

const item = (id: number) =>
  JSON.stringify({
    id,
    name: `Item ${id}`,
    price: id / 8,
    tags: ['new', 'blue'],
    note: 'A text of an ordinary length',
  });

/**
 * The count comes from the length of an item with a six-digit id, 108 characters: 6 MB is 6291456
 * / 108, rounded up to 58255 items. Lower ids give shorter items, so the result only comes near
 * the size. The first and last fields are the texts that the measurements look for.
 */
function jsonOf(size: number): Buffer {
  const items = Array.from({ length: Math.ceil(size / item(100_000).length) }, (_, id) => item(id));
  return Buffer.from(`{"first":"large ${size}","items":[${items.join(',')}],"last":"the end"}`);
}

/** In the page: notes the time of each key, and the longest task. */
const WATCH = `
  addEventListener('keydown', (event) => { window.pressedAt = event.timeStamp; }, true);
  window.longestTask = 0;
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) longestTask = Math.max(longestTask, duration);
  }).observe({ type: 'longtask' });
  window.painted = async (text) => {
    const shows = () => [...document.querySelectorAll('${BODY} .cm-content')].some((body) => body.textContent.includes(text));
    do await new Promise(requestAnimationFrame); while (!shows());
    await new Promise((done) => { const { port1, port2 } = new MessageChannel(); port1.onmessage = done; port2.postMessage(0); });
    return { sinceKey: performance.now() - pressedAt, at: Date.now() };
  }`;

/**
 * The wait is started first and kept on the window, with void so that this call returns at once;
 * awaiting it here would block before the key is pressed. The last call then awaits the stored
 * promise, which resolves after the frame that shows the text.
 */
async function sendUntilPainted(page: Page, text: string): Promise<{ sinceKey: number; at: number }> {
  await page.evaluate(`void (window.waiting = painted(${JSON.stringify(text)}))`);
  await page.keyboard.press('Control+Enter');
  return page.evaluate('waiting');
}

/**
 * Collects garbage first, so that the figure counts what is still held. Array buffers live outside
 * the script heap, hence the backing storage, which counts as zero where the browser doesn't
 * report it.
 */
async function usedMemory(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const usage: { usedSize: number; backingStorageSize?: number } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return (usage.usedSize + (usage.backingStorageSize ?? 0)) / MEGABYTE;
}

/** Scrolls to the end, folds the main list, and finds a rare text and one that is everywhere. */
async function useLargeBody(page: Page): Promise<void> {
  // The editor draws just the lines near the view and corrects its height as it goes, so the
  // position is set again in each frame until the text is there. A top of 1e9 simply ends at the
  // bottom.
  const scrollUntil = (top: number, text: string) =>
    page.evaluate(`(async () => {
      const scroller = document.querySelector('${BODY} .cm-scroller');
      while (!scroller.textContent.includes('${text}')) {
        scroller.scrollTop = ${top};
        await new Promise(requestAnimationFrame);
      }
    })()`);
  await scrollUntil(1e9, 'the end');
  await scrollUntil(0, 'first');
  // The first fold control belongs to the whole object and the second to the items. It is drawn
  // only near the top, hence the scroll back before it. Clicking the placeholder unfolds the list
  // again.
  await page.locator(`${BODY} [title="Fold"]`).nth(1).click();
  await page.locator(`${BODY} .cm-foldPlaceholder`).click();
  await page.keyboard.press('Control+f');
  const status = page.locator('[data-response-panel] [role="status"]');
  await page.getByRole('textbox', { name: 'Find' }).fill('e');
  // Waits for a count of at least five digits, so the search has covered a good part of the body.
  await status.filter({ hasText: /1 of \d{5}/ }).waitFor();
  await page.keyboard.press('Shift+Enter');
  await page.getByRole('textbox', { name: 'Find' }).fill('the end');
  await status.filter({ hasText: /^1 of 1$/ }).waitFor();
  await page.locator(`${BODY} .find-current-match`).first().waitFor();
  await page.keyboard.press('Escape');
}

export default async function measure() {
  // Built before anything is timed, so that making the bodies doesn't count.
  const large = { 6: jsonOf(6 * MEGABYTE), 50: jsonOf(50 * MEGABYTE) };
  // Written by the server and read by the rounds below: the number in the latest small body, and
  // when the latest body was fully handed over.
  let [count, lastByteAt] = [0, 0];
  const server = createServer(({ url }, response) => {
    const body =
      url === '/6'
        ? large[6]
        : url === '/50'
          ? large[50]
          : `{"answer":"number ${++count}.","item":${item(1)}}`;
    response.writeHead(200, { 'Content-Type': 'application/json' }).end(body, () => {
      lastByteAt = Date.now();
    });
  }).listen(0, '127.0.0.1');
  // The port is known only once the server listens, and section reads it.
  await once(server, 'listening');
  const section = (path: string, prose = 'Send this.') =>
    `${separator(path)}${prose}\n\n${request('GET', `127.0.0.1:${(server.address() as AddressInfo).port}/${path}`)}${table('headers-table', { Accept: 'application/json' })}`;
  // In the long document, 62 + 1 + 62 sections of four blocks each make 500 blocks. Only the
  // middle one says Send this, which is how open finds it.
  const application = await Application.start({
    files: {
      'small.pelm': section('small'),
      'long.pelm':
        section('small', 'Other.').repeat(62) + section('small') + section('small', 'Other.').repeat(62),
      '6.pelm': section('6'),
      '50.pelm': section('50'),
    },
  });
  const { page } = application;
  // Puts the cursor into the section to send, then lets the work of opening settle before anything
  // is timed.
  const open = async (name: string) => {
    await (await application.open(name)).getByText('Send this.').click();
    await page.waitForTimeout(1000);
  };
  const close = async (name: string) => {
    await page.locator(`[aria-label="Close ${name}"]`).click();
    await page.waitForTimeout(500);
  };
  const rows = [];
  try {
    await page.evaluate(WATCH);
    for (const [name, place] of [
      ['small.pelm', ''],
      ['long.pelm', ', among 500 blocks'],
    ] as const) {
      await open(name);
      const times = [];
      for (let round = 0; round < 15; round++) {
        // The server raises the count when it answers, so the text to wait for is one ahead. The
        // full stop keeps number 1 from matching number 15.
        times.push((await sendUntilPainted(page, `number ${count + 1}.`)).sinceKey);
        await page.waitForTimeout(200);
      }
      rows.push({
        what: `from the key to a small response${place}`,
        measured: median(times),
        limit: 50,
        unit: 'ms',
      });
      await close(name);
    }

    for (const [size, limit] of [
      [6, 500],
      [50, 2000],
    ] as const) {
      await open(`${size}.pelm`);
      // Taken with the document open but nothing sent, and compared below with the memory after
      // the tab has closed.
      const before = await usedMemory(page);
      // Forgets the tasks of opening, so that the figure covers sending, painting and using the
      // body.
      await page.evaluate('longestTask = 0');
      const { at } = await sendUntilPainted(page, `large ${size * MEGABYTE}`);
      await useLargeBody(page);
      const longest = await page.evaluate<number>('longestTask');
      await close(`${size}.pelm`);
      rows.push(
        { what: `${size} MB readable after the last byte`, measured: at - lastByteAt, limit, unit: 'ms' },
        {
          what: `${size} MB: longest task, with scrolling, folding and finding`,
          measured: longest,
          limit: 100,
          unit: 'ms',
        },
        {
          what: `${size} MB: memory left when the tab has closed`,
          measured: (await usedMemory(page)) - before,
          limit: 3,
          unit: 'MB',
        },
      );
    }
    return rows;
  } finally {
    // Also runs when a measurement throws, so that neither the window nor the server outlives it.
    await application.close();
    server.close();
  }
}
