import { Application } from './harness';
import { median } from './median';

const SEARCH = `document.querySelector('[aria-label="Search settings"]')`;

/** In the page: from now until the search field has the focus and is drawn. A field that never comes fails the limit. */
const TIME_OPENING = `void (window.opening = (async () => {
  const start = performance.now();
  while (document.activeElement !== ${SEARCH} && performance.now() - start < 5000) await new Promise(requestAnimationFrame);
  await new Promise((done) => setTimeout(done));
  return performance.now() - start;
})())`;

const TYPE_IN_SEARCH = `(async () => {
  const times = [];
  for (let round = 0; round < 40; round++) {
    await new Promise((done) => setTimeout(done, 30));
    const start = performance.now();
    document.execCommand(round % 2 ? 'delete' : 'insertText', false, 'z');
    await null;
    document.body.getBoundingClientRect();
    times.push(performance.now() - start);
  }
  return times;
})()`;

const BURSTS = `(async () => {
  const times = [];
  for (let round = 0; round < 9; round++) {
    const start = performance.now();
    for (let call = 0; call < 1000; call++) await bridge.userSettings.get();
    times.push(performance.now() - start);
  }
  return times;
})()`;

export default async function measure() {
  const application = await Application.start({
    files: { 'a.txt': '' },
    settings: { developer: { system_log: true } },
  });
  const { page } = application;
  const openings = [];
  const keys = [];
  for (let round = 0; round < 7; round++) {
    await page.keyboard.down('Control');
    await page.evaluate(TIME_OPENING);
    await page.keyboard.press(',');
    await page.keyboard.up('Control');
    openings.push(await page.evaluate<number>('window.opening'));
    if (round === 0) keys.push(...(await page.evaluate<number[]>(TYPE_IN_SEARCH)));
    await page.getByLabel('Close Settings').click();
    // The next key counts once the closed tab has given the keyboard back.
    await page.locator('#main-editor:focus').waitFor();
  }
  const without = median(await page.evaluate<number[]>(BURSTS));
  await page.getByRole('button', { name: 'System Log' }).click();
  await page.getByRole('list', { name: 'Calls' }).waitFor();
  const withLog = median(await page.evaluate<number[]>(BURSTS));
  await application.close();
  return [
    { what: 'the Settings tab after its key', measured: median(openings), limit: 150, unit: 'ms' },
    { what: 'a key in the search of the settings', measured: median(keys), limit: 16, unit: 'ms' },
    { what: '1,000 calls with the System Log open', measured: withLog / without, limit: 1.5, unit: 'times' },
  ];
}
