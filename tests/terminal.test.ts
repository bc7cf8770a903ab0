/*
 * Drives the terminals of a started application through one long scenario. A first shell is given
 * a variable, a button runs a script in a second tab, and both are looked for again after the
 * plugins reload and after the page does. Typing exit then takes the tabs down to one.
 */
import { afterEach, expect, test } from 'vitest';
import { Application } from './harness';

let application: Application;
afterEach(() => application.close());

test('shells outlive a change of tab and a reload, run a script, and close their tab when they end', async () => {
  const settings = { terminal: { default_shell: '/bin/sh' } };
  application = await Application.start({ files: { 'my script.sh': 'echo "ran-$((6*7))"' }, settings });
  const { page } = application;
  // Leaves out terminals inside inert parts, so that the text is that of the tab on show.
  const screen = () => page.locator('.xterm-rows:not([inert] *)').innerText();
  const shows = (text: string | RegExp) => expect.poll(screen, { timeout: 15_000 }).toMatch(text);
  const tabs = page.getByRole('tablist', { name: 'Terminals' }).getByRole('tab');

  await page.keyboard.press('Control+j');
  await page.locator('.xterm textarea:focus').waitFor({ state: 'attached' });
  // It asks the terminal a question, whose answer a replay must not type again.
  await page.keyboard.type(
    `kept=first; stty -echo -icanon; printf '\\033[5n'; head -c4 >/dev/null; stty sane; echo "é-$kept"\n`,
  );
  await shows('é-first');

  await application.open('my script.sh');
  await page.getByRole('button', { name: 'Run script' }).click();
  // The script's source holds $((6*7)), so 42 on the screen comes from running it.
  await shows('ran-42');

  // What is typed next would run in the shell.
  await page.getByRole('button', { name: 'Run script' }).focus();
  // The id marks the terminals from before, so the wait below ends at a newly built one.
  await page.evaluate(`document.querySelectorAll('.xterm').forEach((one) => (one.id = 'old'));
    dispatchEvent(new Event('pelmor:reloadPlugins'))`);
  await page.locator('.xterm:not(#old, [inert] *)').waitFor();
  await shows('ran-42');
  expect(await page.locator('.xterm textarea:focus').count()).toBe(0);

  await page.evaluate('void bridge.menuReload()');
  await page.waitForEvent('load');
  await shows('ran-42');
  await tabs.last().click();
  await page.locator('.xterm:not([inert] *) textarea:focus').waitFor({ state: 'attached' });
  await tabs.first().click();
  await shows('é-first');
  await page.keyboard.type('echo "again-$kept"\n');
  await shows(/é-first\s+[$#] echo "again-\$kept"\s+again-first/);
  // One é-first splits the text in two; a replay that printed it twice would give three parts.
  expect((await screen()).split('é-first')).toHaveLength(2);

  await page.keyboard.type('exit\n');
  await expect.poll(() => tabs.count()).toBe(1);
});
