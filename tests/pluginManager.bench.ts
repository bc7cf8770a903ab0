/*
 * Measures what a plugin registry costs the application: the start beside one that never answers,
 * the listing of plugins during that time, and a key in the search of 500 plugins. One server
 * stays silent for the repeated starts, and the other is filled afterwards for a single
 * application that is searched. The samples are gathered first and reduced to medians at the end.
 */
import { ReleaseServer } from '../apps/desktop/src/testing/ReleaseServer';
import { Application } from './harness';
import { median } from './median';

/** Two starts differ by more than the limit, and so do the medians of a few. */
const STARTS = 21;

/**
 * The expression gives a promise of 30 times, which `evaluate` awaits. With 21 starts beside the
 * silent registry that makes 630 samples.
 */
const LIST = `(async () => {
  const times = [];
  for (let round = 0; round < 30; round++) {
    const start = performance.now();
    await bridge.extensions.getAll();
    times.push(performance.now() - start);
  }
  return times;
})()`;

/** In the page: types into the focused field, and gives each key's time until its cards are laid out. */
const TYPE = `(async () => {
  const times = [];
  for (const word of ['tool 417', 'team 3', 'number 25']) {
    for (const key of [...word, ...Array(word.length).fill('')]) {
      await new Promise(requestAnimationFrame);
      const start = performance.now();
      document.execCommand(key ? 'insertText' : 'delete', false, key);
      await Promise.resolve();
      document.body.offsetHeight;
      times.push(performance.now() - start);
    }
  }
  return times;
})()`;

async function startWith(
  environment: Record<string, string>,
): Promise<{ application: Application; time: number }> {
  const before = { ...process.env };
  // The variables have to be set before the application starts. Names that weren't there before
  // are deleted afterwards, so that the next round can start without them.
  Object.assign(process.env, environment);
  const start = performance.now();
  const application = await Application.start({ files: { 'a.pelm': '' } });
  const time = performance.now() - start;
  for (const name of Object.keys(environment)) if (!(name in before)) delete process.env[name];
  return { application, time };
}

export default async function measure() {
  const [silent, full] = [await ReleaseServer.start(), await ReleaseServer.start()];
  silent.answers.set('/registry', () => {});
  const [without, withSilent, listings] = [[], [], []] as [number[], number[], number[]];
  // Even rounds start without the registry and odd ones with it. Taking turns spreads a slow
  // change in the machine's speed over both lists.
  for (let round = 0; round < STARTS * 2; round++) {
    const { application, time } = await startWith(round % 2 ? silent.environment : {});
    (round % 2 ? withSilent : without).push(time);
    if (round % 2) listings.push(...(await application.page.evaluate<number[]>(LIST)));
    await application.close();
  }

  for (let index = 0; index < 500; index++) {
    const description = `Number ${index} of the tools that build, send and check requests of some kind`;
    full.publish(
      {
        id: `tool-${index}`,
        name: `Tool ${index}`,
        version: '1.0.0',
        author: `Team ${index % 9}`,
        description,
      },
      {},
    );
  }
  const { application } = await startWith(full.environment);
  const { page } = application;
  await page.getByRole('tab', { name: 'Extensions' }).click();
  // Tool 499 is published last, so its card shows that the whole list has arrived before the keys
  // are timed.
  await page.getByPlaceholder('Search extensions...').fill('tool 499');
  await page.getByRole('article', { name: 'Tool 499' }).waitFor();
  await page.getByPlaceholder('Search extensions...').fill('');
  const keys = await page.evaluate<number[]>(TYPE);
  await application.close();
  for (const server of [silent, full]) server.close();
  // Medians of 1,040 ms and 1,000 ms give 4, the percentage added.
  const added = (median(withSilent) / median(without) - 1) * 100;
  return [
    { what: 'what a registry that never answers adds to the start', measured: added, limit: 5, unit: '%' },
    { what: 'listing the plugins meanwhile', measured: median(listings), limit: 20, unit: 'ms' },
    { what: 'a key in the search of 500 plugins', measured: median(keys), limit: 16, unit: 'ms' },
  ];
}
