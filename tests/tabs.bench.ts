/*
 * Times switching between two large open documents and measures how much memory stays in use after
 * many tabs were opened and closed. Both run in one application, with uncounted rounds first so
 * that one-time costs stay out of the figures. The switches are timed inside the page, and the
 * heap is read through the DevTools protocol.
 */
import type { Page } from 'playwright-core';
import { Application } from './harness';

/**
 * Ten thousand short lines: text('a') is 50,000 characters.
 */
const text = (name: string) => `${name}: 1\n`.repeat(10_000);

interface PageGlobals {
  document: { querySelector(selector: string): { click(): void; textContent: string } | null };
  requestAnimationFrame(callback: (time: number) => void): void;
}

/** Milliseconds from the click on a tab until its text has been drawn. */
const timeSwitches = (page: Page, count: number): Promise<number[]> =>
  page.evaluate(async (count) => {
    // Playwright sends this function to the page as source, so it can use nothing from the module.
    // That is why count is passed as an argument.
    const { document, requestAnimationFrame } = globalThis as unknown as PageGlobals;
    const times: number[] = [];
    for (let turn = 0; turn < count; turn += 1) {
      // With two tabs open this finds the other one each time, so the turns alternate.
      const tab = document.querySelector('[data-panel=main] [role=tab][aria-selected=false]');
      const shown = `[role=tabpanel][aria-label="${tab?.textContent}"]:not([inert])`;
      const start = performance.now();
      tab?.click();
      while (!document.querySelector(shown)) await new Promise(requestAnimationFrame);
      // The panel is in the document by now, and one more frame lets it be drawn.
      await new Promise(requestAnimationFrame);
      times.push(performance.now() - start);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    return times;
  }, count);

/** Megabytes that the page's objects take after everything unused has gone. */
async function heapSize(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Repeated because some objects become free only after an earlier round.
  for (let turn = 0; turn < 3; turn += 1) await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize / 1024 / 1024;
}

/** Opens and closes documents as a day of work does, by the window's own keys. */
async function openAndClose(page: Page, times: number): Promise<void> {
  const tabs = page.locator('[data-panel=main] [role=tab]');
  const before = await tabs.count();
  for (let turn = 0; turn < times; turn += 1) {
    await page.keyboard.press('Control+n');
    await page.getByRole('tabpanel', { name: 'untitled.pelm' }).getByRole('textbox').waitFor();
    await page.keyboard.press('Control+w');
    // Positions count from 0, so with two tabs open before, the new one is at 2. Waiting for it to
    // go keeps the turns from overlapping.
    await tabs.nth(before).waitFor({ state: 'detached' });
  }
}

export default async function measure() {
  const application = await Application.start({ files: { 'a.yaml': text('a'), 'b.yaml': text('b') } });
  try {
    const { page } = application;
    await application.open('a.yaml');
    await application.open('b.yaml');
    await timeSwitches(page, 4);
    const times = (await timeSwitches(page, 40)).sort((one, other) => one - other);
    await openAndClose(page, 20);
    const before = await heapSize(page);
    await openAndClose(page, 500);
    // Growth in percent: from 50 to 55 MB gives 10.
    const growth = ((await heapSize(page)) / before - 1) * 100;
    // Of 40 sorted times, the one at 36 has nine tenths of them before it.
    return [
      { what: 'switching between two open tabs, 9 of 10', measured: times[36] ?? 0, limit: 50, unit: 'ms' },
      { what: 'memory after 500 tabs were opened and closed', measured: growth, limit: 20, unit: '% more' },
    ];
  } finally {
    await application.close();
  }
}
