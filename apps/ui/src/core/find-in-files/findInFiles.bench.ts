/*
 * Measures find in files on a project of 50,000 files: how much longer a complete list takes than
 * bare ripgrep, and how long a key takes while a search runs. The application is driven through
 * its page, with the timing done inside it, so the round trips of the test driver don't count. It
 * returns the medians with their limits.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { rgPath } from '@vscode/ripgrep';
import { Application } from '../../../../../tests/harness';
import { median } from '../../../../../tests/median';

/**
 * Subtracted from each list time, which includes this wait before the search.
 */
const DEBOUNCE_MS = 300;

/** In the page: types into the field, and gives the time for that and until the list is complete. */
const typeAndWait = (text: string, waits: boolean) => `(async () => {
  const view = document.querySelector('search');
  view.querySelector('textarea').select();
  const start = performance.now();
  document.execCommand('insertText', false, '${text}');
  await Promise.resolve();
  view.getBoundingClientRect();
  const key = performance.now() - start;
  const isDone = () => view.querySelector('mark')?.textContent === '${text}' && !view.querySelector('[role=progressbar]');
  while (${waits} && !isDone()) await new Promise((resolve) => setTimeout(resolve, 2));
  return { key, list: performance.now() - start };
})()`;

/**
 * Polls inside the page until the progress bar appears.
 */
const UNTIL_SEARCHING = `(async () => {
  while (!document.querySelector('search [role=progressbar]')) await new Promise((resolve) => setTimeout(resolve, 2));
})()`;

export default async function measure() {
  const application = await Application.start({ files: { 'a.txt': '' } });
  try {
    const { page, project } = application;
    for (let index = 0; index < 50_000; index += 1) {
      // 200 files in each of 250 folders. The first 250 rounds go through each folder once, so it
      // exists before any later file needs it.
      const folder = join(project ?? '', `node_modules/service-${index % 250}`);
      if (index < 250) mkdirSync(folder, { recursive: true });
      // True for indexes 0, 5000, up to 45000: ten files, with both words on one line.
      const rare = index % 5000 === 0 ? 'needle0 needle1\n' : '';
      writeFileSync(join(folder, `file-${index}.txt`), 'some words of a line\n'.repeat(40) + rare);
    }
    await page.keyboard.press('Control+Shift+F');
    await page.getByRole('search').waitFor();
    const [bare, lists, keys]: [number[], number[], number[]] = [[], [], []];
    for (let round = 0; round < 7; round += 1) {
      const start = performance.now();
      spawnSync(rgPath, [
        '--no-config',
        '--hidden',
        '--no-ignore',
        '--ignore-case',
        'needle0',
        project ?? '',
      ]);
      bare.push(performance.now() - start);
      // The words alternate, so the list of the round before can't pass for the new one: its mark
      // still holds the other word.
      lists.push(
        (await page.evaluate<{ list: number }>(typeAndWait(`needle${round % 2}`, true))).list - DEBOUNCE_MS,
      );
    }
    for (let round = 0; round < 7; round += 1) {
      // A text found nowhere, new in each round, starts a search through the whole project.
      // Passing false returns without waiting for it.
      await page.evaluate(typeAndWait(`absent${round}`, false));
      // The bar may show for less time than lies between two looks from outside.
      await page.evaluate(UNTIL_SEARCHING);
      // Typed while that search is running. The time includes a forced layout, not just the
      // handler.
      keys.push((await page.evaluate<{ key: number }>(typeAndWait(`other${round}`, false))).key);
    }
    return [
      {
        what: 'a word in 10 of 50,000 files, beyond bare ripgrep',
        measured: median(lists) - median(bare),
        limit: 150,
        unit: 'ms',
      },
      { what: 'a key in the field during that search', measured: median(keys), limit: 16, unit: 'ms' },
    ];
  } finally {
    // Runs on failure too, so no application is left open.
    await application.close();
  }
}
