/*
 * Measures how fast overlays open and search in a large project, and how much processor time an
 * idle window takes. It starts the application, fills its project with files and branches, opens
 * each overlay once, then types into two of them and returns the figures with their limits. The
 * first openings have to precede the searches, or they would no longer be the first. The idle load
 * comes last, when no overlay is in use.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { Application } from '../../../../../tests/harness';
import { median } from '../../../../../tests/median';
import { TestRepository } from '../../../../desktop/src/testing/TestRepository';

/**
 * Taken off the time until the rows show. It has to equal the delay that quick open really has, or
 * that figure is wrong by the difference.
 */
const DEBOUNCE_MS = 150;
const IDLE_MS = 20_000;

/** In the page: from a key until the frame with the overlay is painted. */
const openBy = (key: object) => `(async () => {
  const start = performance.now();
  document.activeElement.dispatchEvent(new KeyboardEvent('keydown', { ...${JSON.stringify(key)}, ctrlKey: true, bubbles: true }));
  do await new Promise(requestAnimationFrame);
  while (!document.activeElement.matches('[cmdk-input]') && performance.now() - start < 3000);
  await new Promise((done) => setTimeout(done));
  return performance.now() - start;
})()`;

/** In the page: types into the field, and gives the time for that and until the first row begins so. */
const search = (text: string, firstRow: string) => `(async () => {
  document.activeElement.select();
  const start = performance.now();
  document.execCommand('insertText', false, '${text}');
  await Promise.resolve();
  document.body.getBoundingClientRect();
  const key = performance.now() - start;
  while (!document.querySelector('[cmdk-item]')?.textContent.startsWith('${firstRow}') && performance.now() - start < 3000) await new Promise((done) => setTimeout(done, 2));
  return { key, rows: performance.now() - start };
})()`;

/** Of the processes that draw the window, in percent of one processor. */
async function idleLoad(page: Page): Promise<number> {
  // SystemInfo belongs to the browser as a whole, so a session of the page wouldn't do.
  const session = await page.context().browser()?.newBrowserCDPSession();
  if (!session) throw new Error('The browser is gone.');
  const usedSeconds = async () =>
    (await session.send('SystemInfo.getProcessInfo')).processInfo.reduce(
      (sum, { cpuTime }) => sum + cpuTime,
      0,
    );
  // Work left over from the searches gets this time to end before the count begins.
  await page.waitForTimeout(IDLE_MS / 2);
  const before = await usedSeconds();
  await page.waitForTimeout(IDLE_MS);
  // The counters only grow, so the difference is what was used meanwhile: 0.1 seconds within 20
  // give 0.5 percent.
  return (((await usedSeconds()) - before) / (IDLE_MS / 1000)) * 100;
}

export default async function measure() {
  const paragraphs = Array.from({ length: 1000 }, (_, index) => `Paragraph ${index}`).join('\n\n');
  const application = await Application.start({ files: { 'long.pelm': paragraphs } });
  try {
    const { page, project } = application;
    for (let index = 0; index < 3000; index += 1) {
      // Spreads the 3000 files over 60 folders, 50 in each: request-125 goes to service-5.
      const folder = join(project ?? '', `service-${index % 60}`);
      mkdirSync(folder, { recursive: true });
      writeFileSync(join(folder, `request-${index}.pelm`), '');
    }
    const repository = TestRepository.create(project ?? '');
    const commit = repository.commit('first');
    const branches = Array.from(
      { length: 1000 },
      (_, index) => `create refs/heads/topic-${index} ${commit}\n`,
    );
    // One git process reads all the branches from its input, which spares starting a thousand of
    // them.
    execFileSync('git', ['update-ref', '--stdin'], { cwd: repository.folder, input: branches.join('') });
    await (await application.open('long.pelm')).focus();
    // The files and branches were written past the application, so it gets time to take them in
    // before anything is measured.
    await page.waitForTimeout(3000);
    const overlays = {
      'quick open': { key: 'p', code: 'KeyP' },
      'the command palette': { key: 'P', code: 'KeyP', shiftKey: true },
      'the project picker': { key: 'o', code: 'KeyO', altKey: true },
      'the environment picker': { key: 'e', code: 'KeyE', altKey: true },
      'the branch picker': { key: 'b', code: 'KeyB', altKey: true },
    };
    const results = [];
    for (const [name, key] of Object.entries(overlays)) {
      // The clock runs in the page, so the way between this process and the browser doesn't count.
      const measured = await page.evaluate<number>(openBy(key));
      results.push({ what: `${name} shows for the first time`, measured, limit: 100, unit: 'ms' });
      await page.keyboard.press('Escape');
      // openBy ends as soon as a palette field has the focus, so the field of the overlay before
      // must be gone by the next round.
      await page.waitForTimeout(300);
    }
    const searchOften = async (
      overlay: keyof typeof overlays,
      textOf: (round: number) => [string, string],
    ) => {
      await page.evaluate(openBy(overlays[overlay]));
      const rounds: { key: number; rows: number }[] = [];
      // One after the other, as each search selects the whole field and types over the text of the
      // one before.
      for (let round = 1; round <= 15; round += 1) rounds.push(await page.evaluate(search(...textOf(round))));
      await page.keyboard.press('Escape');
      return rounds;
    };
    const rounds = await searchOften('quick open', (round) => {
      // Runs from request-1111 to request-2665, which all exist. Each round seeks another file, so
      // the row of the round before can't end the wait.
      const name = `request-${1000 + round * 111}`;
      return [name, `${name}.`];
    });
    await page.waitForTimeout(300);
    // Only the key times of these rounds are used. In round 1 a row such as topic-10 would end the
    // wait as well.
    const branchRounds = await searchOften('the branch picker', (round) => [
      `topic-${round}`,
      `topic-${round}`,
    ]);
    // A caret blinking in a focused field would be drawn again and again while the window should
    // be idle.
    await page.evaluate('document.activeElement.blur()');
    return [
      ...results,
      {
        what: 'a key in quick open, 3,000 documents',
        measured: median(rounds.map(({ key }) => key)),
        limit: 16,
        unit: 'ms',
      },
      {
        what: 'a key in the branch picker, 1,000 branches',
        measured: median(branchRounds.map(({ key }) => key)),
        limit: 16,
        unit: 'ms',
      },
      {
        what: 'the rows of quick open, beyond the debounce',
        measured: median(rounds.map(({ rows }) => rows)) - DEBOUNCE_MS,
        limit: 50,
        unit: 'ms',
      },
      { what: 'processor use of an idle window', measured: await idleLoad(page), limit: 1, unit: '%' },
    ];
  } finally {
    // Also runs when a step fails. On success the idle load has been awaited by then, as it is
    // part of the returned array.
    await application.close();
  }
}
