/*
 * Starts the application with a plain shell and measures its terminal from inside the page.
 * Fifteen single keys are timed to their echo first. Three rounds of endless output follow, with
 * bridge calls timed while it runs and Ctrl+C timed as it ends. The figures go back beside their
 * limits, and nothing here compares the two.
 */
import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { Application } from '../../../../../tests/harness';
import { median } from '../../../../../tests/median';

/** In the page: the time from the next key to rows that end as the pattern says. */
const timeUntil = (pattern: string) => `void (globalThis.timed = new Promise((resolve) => {
  const rows = document.querySelector('.xterm-rows');
  addEventListener('keydown', ({ timeStamp }) => {
    const watcher = new MutationObserver(() => {
      if (!${pattern}.test(rows.textContent.trim())) return;
      watcher.disconnect();
      resolve(performance.now() - timeStamp);
    });
    watcher.observe(rows, { subtree: true, childList: true });
  }, { capture: true, once: true });
}))`;

export default async function measure() {
  const application = await Application.start({
    files: { 'a.txt': '' },
    settings: { terminal: { default_shell: '/bin/sh' } },
  });
  try {
    const { page } = application;
    const press = async (key: string, pattern: string) => {
      // The watcher must be in place before the key goes down. The script's `void` lets this call
      // return at once, and the last evaluate awaits the promise left in `globalThis.timed`.
      await page.evaluate(timeUntil(pattern));
      await page.keyboard.press(key);
      return page.evaluate<number>('timed');
    };
    await page.keyboard.press('Control+j');
    await page.locator('.xterm-rows', { hasText: /[$#]/ }).waitFor();
    const echoes: number[] = [];
    for (const letter of 'abcdefghijklmno') echoes.push(await press(letter, `/${letter}$/`));
    // Clears the fifteen letters from the prompt, which would otherwise become part of the command
    // typed next.
    await page.keyboard.press('Control+u');

    const devtools = await page.context().newCDPSession(page);
    const memory = async () => {
      await devtools.send('HeapProfiler.collectGarbage');
      // VmRSS is given in kB, hence the 1024. Without a match the sum becomes NaN, not a low
      // figure.
      const ofCore =
        Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${application.coreProcess}/status`, 'utf8'))?.[1]) *
        1024;
      return ((await devtools.send('Runtime.getHeapUsage')).usedSize + ofCore) / 2 ** 20;
    };
    const [calls, stops]: [number[], number[]] = [[], []];
    let growth = 0;
    for (const round of [0, 1, 2]) {
      await page.keyboard.type('yes\n');
      // The long first wait puts the baseline after ten seconds of output, so `growth` leaves out
      // what the first lines cost.
      await wait(round === 0 ? 10_000 : 500);
      if (round === 0) {
        const before = await memory();
        await wait(5000);
        growth = (await memory()) - before;
      }
      for (let call = 0; call < 7; call += 1) {
        calls.push(
          await page.evaluate<number>(
            '(async (start = performance.now()) => (await bridge.getVersion(), performance.now() - start))()',
          ),
        );
      }
      stops.push(await press('Control+c', '/[$#]$/'));
    }
    return [
      { what: "a key's echo in the terminal", measured: median(echoes), limit: 30, unit: 'ms' },
      { what: 'a bridge call during endless output', measured: median(calls), limit: 50, unit: 'ms' },
      { what: 'memory of page and core, more after 5 s of it', measured: growth, limit: 20, unit: 'MB' },
      { what: 'from Ctrl+C to the prompt', measured: median(stops), limit: 500, unit: 'ms' },
    ];
  } finally {
    await application.close();
  }
}
