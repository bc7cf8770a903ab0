/*
 * Walks the first-run tour from its opening page to Finish in one long test, against a server that
 * records requests. Stage by stage it waits for a tip, does what it says and moves on. The stages
 * build on each other: the headers block written in the second file is linked from the third, and
 * both end up in the commit. The recorded requests and the output of git show prove the outcome
 * from outside the page.
 */
import { execFileSync } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { headerValues, recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { Application } from './harness';

test('a newcomer does what the tips say, across a restart, and all ten steps tick themselves off', async () => {
  const { host, requests } = await recordingServer();
  const application = await Application.start({ isFirstRun: true, echoServer: `http://${host}` });
  onTestFinished(() => application.close());
  // Ada is the name that the first request is expected to carry in its target.
  await writeFile(join(application.home, '.gitconfig'), '[user]\nname = Ada\nemail = ada@example.com\n');
  // Replaced after the restart; the helpers below read it at each call, so they follow along.
  let { page } = application;
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  const tip = (text: string) => page.getByRole('dialog').getByText(text).waitFor();
  const next = () => button('Next →').click();
  // Keys go to whatever has the focus, so typing has to wait until the document has it.
  const cursorInDocument = () => page.locator('.pelmor-document:focus').waitFor();

  await page.getByRole('heading', { name: 'Send your first request in under a minute.' }).waitFor();
  await page.locator('[data-takes-focus]:focus').waitFor();
  await page.keyboard.press('Control+Enter');
  await tip('choose Local');
  await button('Next tip').click();
  // Without an answer it is no first response.
  await button('Run').click();
  await page.getByText('Unable to Complete Request').waitFor();
  await button('Pick an environment').click();
  await page.locator('[data-onboarding="env-selector"]').click();
  await page.getByRole('option', { name: 'Local' }).click();
  await next();

  await tip('Click Run');
  await cursorInDocument();
  await page.keyboard.press('Control+Enter');
  await next();
  expect(requests[0]?.target).toBe('/anything/hello?from=Ada');

  await tip('then Edit Environments');
  await page.locator('[data-onboarding="env-selector"]').click();
  await button('Edit Environments').click();
  await tip('add a Private variable');
  await page.getByRole('textbox', { name: 'New key' }).fill('token');
  await page.keyboard.press('Tab');
  // The line break presses Enter after the value. The commit is searched for hush at the end,
  // where it must not turn up.
  await page.keyboard.type('hush\n');
  await page.getByText('Make token private').waitFor();
  await page.getByRole('button', { name: 'Public' }).last().click();
  await next();

  await tip('Type /headers');
  await page
    .locator('#getting-started-card')
    .getByRole('button', { name: 'Getting started' })
    .first()
    .click();
  await button('Mark "Add a headers block" as done').click();
  await button('Next tip').click();
  await button('Next tip').click();
  await tip('Add it there first');
  await button('Open 2-headers.pelm').click();
  await tip('Type /headers');
  await cursorInDocument();
  await page.keyboard.type('/headers');
  await page.getByRole('option', { name: 'Headers' }).waitFor();
  await page.keyboard.type('\nX-Team');
  await page.keyboard.press('Tab');
  await page.keyboard.type('blue');
  await next();
  await tip('beside the headers block');
  await page.getByRole('cell', { name: 'blue' }).click();
  await page.keyboard.press('Control+.');
  await page.getByRole('menu').waitFor();
  await next();
  await tip('Type @');

  await application.restart();
  page = application.page;
  await tip('Type @');
  await page.getByRole('tab', { name: '2-headers.pelm' }).click();
  // A file other than the step's own is on show here, which pauses the tour without losing the
  // count.
  await tip('6 of 10 · paused');
  await button('Open 3-reuse-blocks.pelm').click();
  await tip('Type @');
  await cursorInDocument();
  await page.keyboard.type('@2-h');
  await page.keyboard.press('ArrowRight');
  await page.getByRole('option', { name: 'Headers', exact: true }).dblclick();
  await tip('Those headers are linked');
  await button('Run').first().click();
  // Until the second request arrives the expression is undefined, which does not equal the list,
  // so the poll goes on. The value blue was typed in the other file and gets here through the
  // linked block.
  await expect
    .poll(() => requests[1] && headerValues(requests[1], 'X-Team'), { timeout: 20_000 })
    .toEqual(['blue']);
  await next();

  await tip("isn't a Git repo yet");
  const showProject = (folder: string) =>
    page.evaluate(`bridge.state.setActiveProject(${JSON.stringify(join(application.home, folder))})`);
  // The tip goes by the active project: it has to vanish for the parent folder and return for the
  // playground.
  await showProject('Pelmor');
  await page.getByText("isn't a Git repo yet").waitFor({ state: 'detached' });
  await showProject('Pelmor/playground');
  await tip("isn't a Git repo yet");
  await button('Initialize Repository').click();
  await tip('Click + beside Changes');
  await button('Stage all').click();
  await tip('Type a message');
  await page.getByRole('textbox', { name: 'Commit message' }).fill('My first requests');
  // The button's name goes on after the bracket, so the pattern matches just its beginning.
  await button(/^Commit \(/).click();
  await next();
  // Prints the newest commit with its message and patch; if git fails, this throws and ends the
  // test.
  const committed = execFileSync('git', ['show'], {
    cwd: join(application.home, 'Pelmor/playground'),
    encoding: 'utf8',
  });
  // The s flag lets the dot cross lines: X-Team stands in 2-headers.pelm and the link in
  // 3-reuse-blocks.pelm, which comes later in the patch because git orders files by path.
  expect(committed).toMatch(/X-Team.*type: linked/s);
  expect(committed).not.toContain('hush');

  await tip('Click one to see');
  await page.getByRole('article', { name: 'Request Blocks' }).click();
  await tip("can't be disabled");
  await page.getByRole('article', { name: 'Faker' }).click();
  await tip('Click Disable');
  await button('Disable').click();
  await tip("It's off now");
  await button('Enable').click();
  await next();

  await tip('Copy a command below');
  const command = page.locator('#getting-started-card code').first();
  expect(await command.textContent()).toBe(
    'pelmor run ./ --bail --env .pelmor/env-public.yaml --environment local',
  );
  await button('Copy In CI command').click();
  await page.getByText('10 / 10').waitFor();
  await button('Finish').click();
  await page.getByText("You've finished the tour").waitFor();
  expect(await page.locator('#getting-started-card').count()).toBe(0);

  await application.chooseMenu('Help', 'Show Next Tip');
  await page.getByText('0 / 10').waitFor();

  await application.chooseMenu('Help', 'Documentation');
  await page.getByRole('heading', { name: 'Using Pelmor' }).waitFor();
}, 240_000);
