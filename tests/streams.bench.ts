/*
 * Measures how the message list of a WebSocket stream keeps up with a flood of small messages and
 * then with one very large one. A local server sends, while scripts evaluated in the page record
 * long tasks, the age of the newest row and frame times. The phases share window.watched and the
 * same list, so their order matters: flood, scrolling, large message, selection.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { type WebSocket, WebSocketServer } from 'ws';
import { Application } from './harness';
import { median } from './median';
import { socketRequest } from './requestDocuments';

/**
 * The product, 150,000, is also written out in the text awaited below, as is the number of dropped
 * entries. Change them together.
 */
const [PER_SECOND, SECONDS] = [5000, 30];
const LIST = `document.querySelector('[role=listbox][aria-label=Messages]')`;

/** In the page: notes its long tasks, and at every frame the age of the newest row, which begins with its time. */
const WATCH = `{
  window.watched = { tasks: [0], lags: [0] };
  new PerformanceObserver((list) => watched.tasks.push(...list.getEntries().map(({ duration }) => duration)))
    .observe({ type: 'longtask' });
  const look = () => {
    const sentAt = Number.parseInt(${LIST}.firstChild.lastChild.textContent);
    if (sentAt) watched.lags.push(Date.now() - sentAt);
    requestAnimationFrame(look);
  };
  look();
}`;
/**
 * Emptying the array makes each reading cover only the time since the last one. The 0 keeps
 * Math.max from giving -Infinity when there was no long task.
 */
const TAKE_LONGEST_TASK = 'Math.max(0, ...watched.tasks.splice(0))';

const SCROLL = `(async () => {
  const times = [];
  for (let frame = 0, last = await new Promise(requestAnimationFrame); frame < 240; frame++) {
    ${LIST}.scrollTop -= 700;
    const now = await new Promise(requestAnimationFrame);
    times.push(now - last);
    last = now;
  }
  return times;
})()`;

const SELECT_LAST = `(async () => {
  const start = performance.now();
  ${LIST}.firstChild.lastChild.click();
  while (!document.querySelector('[aria-label="Selected message"] .cm-line')) await new Promise(requestAnimationFrame);
  return performance.now() - start;
})()`;

export default async function measure() {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  await once(server, 'listening');
  const url = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const application = await Application.start({ files: { 'a.pelm': socketRequest('WS', url) } });
  try {
    const { page } = application;
    // Listening starts before the click, or the connection could come unnoticed.
    const connected = once(server, 'connection');
    await (await application.open('a.pelm')).getByRole('button', { name: 'Run' }).click();
    const [socket] = (await connected) as [WebSocket];
    await page.getByText('Connection opened').waitFor();
    await wait(1000);
    await page.evaluate(WATCH);

    const total = PER_SECOND * SECONDS;
    // Sends whatever is due by the clock, so a late timer is made up for: 20 ms after the start,
    // 100 messages are due.
    for (let sent = 0, start = Date.now(); sent < total; await wait(5))
      for (; sent < Math.min(total, ((Date.now() - start) * PER_SECOND) / 1000); sent++)
        socket.send(`${Date.now()} `.padEnd(200, 'x'));
    // Read at once, because the newest row goes on ageing after the last message and would raise
    // the figure.
    const lag = await page.evaluate<number>('Math.max(...watched.lags)');
    await page.getByText('150,000 messages, 50,001 oldest dropped').waitFor();
    const whileArriving = await page.evaluate<number>(TAKE_LONGEST_TASK);
    const frame = median(await page.evaluate<number[]>(SCROLL));

    // Leaves the scrolled place and throws away the long tasks that scrolling caused.
    await page.evaluate(`${LIST}.scrollTop = 1e9; ${TAKE_LONGEST_TASK}`);
    // An entry takes about 53 characters, so the array comes to some 5 MB.
    socket.send(JSON.stringify(Array.from({ length: 100_000 }, (_, id) => ({ id, name: 'x'.repeat(30) }))));
    await page.getByRole('option', { name: '[{"id":0' }).waitFor();
    const whileReceived = await page.evaluate<number>(TAKE_LONGEST_TASK);
    const shown = await page.evaluate<number>(SELECT_LAST);
    await wait(2000);
    const whileLarge = await page.evaluate<number>(TAKE_LONGEST_TASK);
    return [
      { what: 'the list behind 5,000 messages a second', measured: lag, limit: 500, unit: 'ms' },
      { what: 'the longest task meanwhile', measured: whileArriving, limit: 100, unit: 'ms' },
      { what: 'a frame of scrolling 100,000 entries', measured: frame, limit: 17, unit: 'ms' },
      {
        what: 'the longest task while a message of 5 MB arrives',
        measured: whileReceived,
        limit: 100,
        unit: 'ms',
      },
      { what: 'showing it', measured: shown, limit: 300, unit: 'ms' },
      {
        what: 'the longest task while it is shown',
        measured: whileLarge,
        limit: 100,
        unit: 'ms',
      },
    ];
  } finally {
    await application.close();
    server.close();
  }
}
