import { Application } from '../../../../../tests/harness';
import { median } from '../../../../../tests/median';

const lines = (count: number, line: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => line(index)).join('');

/** In the page: from an action to the layout of what it leads to. */
const timed = (action: string, isDone = 'true') => `(async () => {
  const find = (selector) => document.querySelector(selector);
  const start = performance.now();
  ${action};
  await Promise.resolve();
  while (!(${isDone})) await new Promise((resolve) => setTimeout(resolve));
  document.body.getBoundingClientRect();
  return performance.now() - start;
})()`;

export default async function measure() {
  const yaml = lines(
    100,
    (env) =>
      `env${env}:\n  variables:\n${lines(500, (index) => `    key${index}: "value ${env} ${index}"\n`)}`,
  );
  const application = await Application.start({ files: { 'a.txt': '', '.pelmor/env-public.yaml': yaml } });
  try {
    const { page } = application;
    const time = (action: string, isDone?: string) => page.evaluate<number>(timed(action, isDone));
    const firstValue = `find('[aria-label="Value of key0"]')?.value`;
    const [shows, switches, inValue, inSearch]: [number[], number[], number[], number[]] = [[], [], [], []];
    await page.evaluate(
      `bridge.state.addPanelTab('main', { id: 'e', type: 'environmentEditor', title: 'Environments', source: null })`,
    );
    await application.open('a.txt');
    await page.evaluate('bridge.env.load().then(() => {})');
    for (let round = 0; round < 5; round += 1) {
      // Each time in a new page, which has read nothing of the tab yet.
      await application.open('a.txt');
      await Promise.all([page.waitForEvent('load'), page.evaluate('void bridge.menuReload()')]);
      await page.getByRole('textbox', { name: 'Text' }).waitFor();
      await page.evaluate('new Promise((resolve) => requestIdleCallback(() => setTimeout(resolve, 500)))');
      shows.push(await time(`find('[data-tab="e"] [role=tab]').click()`, firstValue));
    }
    for (let env = 1; env < 10; env += 1) {
      switches.push(
        await time(
          `[...document.querySelectorAll('nav [data-environment]')].find(({ firstChild }) => firstChild.textContent === 'env${env}').click()`,
          `${firstValue} === 'value ${env} 0'`,
        ),
      );
    }
    for (const [label, times] of [
      ['Search variables', inSearch],
      ['Value of key0', inValue],
    ] as const) {
      await page.getByRole('textbox', { name: label, exact: true }).focus();
      for (const letter of 'value 9')
        times.push(await time(`document.execCommand('insertText', false, '${letter}')`));
    }
    return [
      {
        what: 'the tab with 100 environments of 500 variables',
        measured: median(shows),
        limit: 300,
        unit: 'ms',
      },
      { what: 'another environment', measured: median(switches), limit: 100, unit: 'ms' },
      { what: 'a key in a value', measured: median(inValue), limit: 16, unit: 'ms' },
      { what: 'a key in the search', measured: median(inSearch), limit: 16, unit: 'ms' },
    ];
  } finally {
    await application.close();
  }
}
