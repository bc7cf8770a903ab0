/*
 * Measures how long another open tab takes to show, and how much memory opened and closed
 * documents leave behind. The scripts are strings that run inside the page; measure starts an
 * application, runs them in turn and returns both figures with their limits and units.
 */
import type { Page } from 'playwright-core';
import { Application } from './harness';
import { median } from './median';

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

/**
 * Collects garbage first, so the figure counts what is still reachable and not what merely awaits
 * collection.
 */
async function usedMemory(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize;
}

export default async function measure() {
  const application = await Application.start({ files: { 'a.json': '{ "a": 1 }', 'b.json': '{ "b": 2 }' } });
  const { page } = application;
  // SWITCH_TABS clicks tabs by name without looking whether they exist, so both must be open
  // first.
  await application.open('a.json');
  await application.open('b.json');
  const times = await page.evaluate<number[]>(SWITCH_TABS);
  // Warms up, so that what the first rounds load or cache counts into the base and not as growth.
  await page.evaluate(openAndClose(20));
  const before = await usedMemory(page);
  await page.evaluate(openAndClose(500));
  // A heap that goes from 50 to 55 MB gives 0.1, reported below as 10 against a limit of 20.
  const growth = (await usedMemory(page)) / before - 1;
  await application.close();
  return [
    { what: 'showing another open tab', measured: median(times), limit: 50, unit: 'ms' },
    { what: 'memory that 500 tabs leave behind', measured: growth * 100, limit: 20, unit: '%' },
  ];
}
