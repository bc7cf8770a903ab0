import type { Page } from 'playwright-core';
import { Application } from '../../../../../tests/harness';
import { median } from '../../../../../tests/median';
import { request, table } from '../../../../../tests/requestDocuments';
import { TestRepository } from '../../../../desktop/src/testing/TestRepository';

const ROUNDS = 5;
const FRAMES = 200;

interface PageElement {
  scrollTop: number;
  textContent: string;
  click: () => void;
}
/** What the page offers to code that runs in it. */
interface PageScope {
  document: {
    querySelector: (selector: string) => PageElement | null;
    querySelectorAll: (selector: string) => PageElement[];
  };
  requestAnimationFrame: (callback: (time: number) => void) => void;
  PerformanceObserver: new (
    hear: (list: { getEntries: () => { duration: number }[] }) => void,
  ) => { observe: (options: object) => void; disconnect: () => void };
}

type Found = [selector: string, text: string];

/** From a click to the frame after which something shows, and the longest task meanwhile. */
const clickUntil = (page: Page, clicked: Found, shown: Found) =>
  page.evaluate(
    async ({ clicked, shown }) => {
      const { document, requestAnimationFrame, PerformanceObserver } = globalThis as unknown as PageScope;
      const tasks = [0];
      const observer = new PerformanceObserver((list) =>
        tasks.push(...list.getEntries().map(({ duration }) => duration)),
      );
      observer.observe({ type: 'longtask' });
      const start = performance.now();
      [...document.querySelectorAll(clicked[0])]
        .find(({ textContent }) => textContent.includes(clicked[1]))
        ?.click();
      do {
        await new Promise(requestAnimationFrame);
        if (performance.now() - start > 30_000) throw new Error(`${shown} never showed.`);
      } while (
        ![...document.querySelectorAll(shown[0])].some(({ textContent }) => textContent.includes(shown[1]))
      );
      await new Promise((resolve) => setTimeout(resolve));
      const duration = performance.now() - start;
      await new Promise((resolve) => setTimeout(resolve, 500));
      observer.disconnect();
      return { duration, longestTask: Math.max(...tasks) };
    },
    { clicked, shown },
  );

const frameWhileScrolling = (page: Page): Promise<number> =>
  page.evaluate(async (frames) => {
    const { document, requestAnimationFrame } = globalThis as unknown as PageScope;
    const pane = document.querySelector('section:has([data-row])');
    if (!pane) throw new Error('No lines are shown.');
    const start = performance.now();
    for (let frame = 0; frame < frames; frame += 1) {
      pane.scrollTop = frame * 120;
      await new Promise(requestAnimationFrame);
    }
    return (performance.now() - start) / frames;
  }, FRAMES);

const count = (length: number) => Array.from({ length }, (_, index) => index);

function createFiles(repository: TestRepository): void {
  const blocks = count(500).map((index) => {
    if (index % 5 === 0) return request('GET', `https://example.com/WORD${index}x/items`);
    return index % 5 < 3
      ? table('headers-table', { Accept: 'text/plain', Index: String(index) })
      : `Paragraph ${index} tells of it.\n\n`;
  });
  const document = (word: string) =>
    blocks.map((block, index) => block.replace('WORD', index % 25 ? 'same' : word)).join('');
  const long = (word: string) =>
    count(32_000)
      .map((line) => `${`${line % 320 ? 'same' : word} line ${line} `.padEnd(64, '.')}\n`)
      .join('');
  const numbers = count(20_000).map((line) => `number ${line}\n`);
  repository.commit('First', {
    'long.txt': long('old'),
    'reversed.txt': numbers.join(''),
    'edited.pelm': document('old'),
  });
  repository.merge({ 'merged.pelm': [document('old'), document('ours'), document('theirs')] });
  repository.write({
    'long.txt': long('new'),
    'reversed.txt': numbers.toReversed().join(''),
    'edited.pelm': document('new'),
  });
}

export default async function measureDiffs() {
  const application = await Application.start({ files: { 'readme.md': '' } });
  try {
    const { page } = application;
    createFiles(TestRepository.create(application.project ?? ''));
    await page.getByRole('tab', { name: 'Source Control' }).click();
    await page.getByText('Resolve conflicts (1)').waitFor();
    await page.waitForTimeout(2000);
    const open = (name: string, shown: Found) => clickUntil(page, ['[data-scm-row] > button', name], shown);
    const [lines, reversed, blocks, choices]: [number[], number[], number[], number[]] = [[], [], [], []];
    const tasks: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      blocks.push((await open('edited.pelm', ['.word-diff', 'new0x'])).duration);
      reversed.push((await open('reversed.txt', ['[data-row=added]', 'number'])).longestTask);
      const { duration, longestTask } = await open('long.txt', ['[data-row=added]', 'new line']);
      lines.push(duration);
      tasks.push(longestTask);
    }
    const split = await frameWhileScrolling(page);
    await clickUntil(page, ['button', 'Unified'], ['[aria-label="Changed lines"]', 'new line']);
    const unified = await frameWhileScrolling(page);
    await open('merged.pelm', ['.word-diff', 'theirs0x']);
    for (let round = 1; round <= 2 * ROUNDS; round += 1) {
      const first = '[data-conflict-cards] > :first-child .word-diff';
      choices.push(
        (await clickUntil(page, ['button', 'Keep Incoming'], [first, `theirs${round * 25}x`])).duration,
      );
    }
    return [
      { what: '2 MiB with 100 changed lines show', measured: median(lines), limit: 500 },
      { what: 'the longest task meanwhile', measured: median(tasks), limit: 100 },
      { what: 'a frame while they scroll, split', measured: split, limit: 17 },
      { what: 'a frame while they scroll, unified', measured: unified, limit: 17 },
      { what: 'the longest task for 20,000 reversed lines', measured: median(reversed), limit: 100 },
      { what: '500 blocks with 20 edited show', measured: median(blocks), limit: 1000 },
      { what: 'the next of 20 cards is ready', measured: median(choices), limit: 300 },
    ].map((row) => ({ ...row, unit: 'ms' }));
  } finally {
    await application.close();
  }
}
