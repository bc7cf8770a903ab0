/*
 * Walks through one long session of the installed package: a curl command becomes a project, its
 * token moves to a private variable, and the request gets an assertion, is committed, and is run
 * from the terminal. The steps build on each other, so their order matters. A local server answers
 * with the item only when the right token arrives, which shows at each send that the variable was
 * filled in. After a restart the same project, history and commit must still be there.
 */
import { execFileSync } from 'node:child_process';
import { readdir, readFile, readlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { headerValues, recordingServer } from '@pelmor/engine/node/testing/recordingServer';
import { expect, onTestFinished, test } from 'vitest';
import { Application } from '../harness';
import { asNewcomer } from './asNewcomer';

const TOKEN = 'tok-7f3a91c2';

// A whole browser on a busy machine may be late once; a fault fails twice.
test("a newcomer's whole road, from the first start of the package to the next", { retry: 1 }, async () => {
  const server = await recordingServer((sent, response) => {
    const isKnown = headerValues(sent, 'Authorization')[0] === `Bearer ${TOKEN}`;
    response.writeHead(isKnown ? 200 : 401, { 'Content-Type': 'application/json' });
    response.end(isKnown ? '{"item":"blue mug"}' : '{}');
  });
  const application = await Application.start({ installed: {}, isFirstRun: true });
  onTestFinished(() => application.close());
  let { page } = application;
  // The helpers read `page` when they are called, so after the restart they work on the new window
  // once `page` is set again.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  const tab = (name: string) => page.getByRole('tab', { name, exact: true });
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true });
  const shows = (text: string) => page.getByText(text).filter({ visible: true }).first().waitFor();
  const document = () => page.getByRole('tabpanel', { name: 'orders.pelm' }).locator('.pelmor-document');
  // Reads the terminal whose rows are not within an inert part of the window.
  const terminal = () => page.locator('.xterm-rows:not([inert] *)').innerText();
  const press = (key: string) => page.keyboard.press(key);
  const type = (letters: string) => page.keyboard.type(letters);
  const recorded = () =>
    page.getByRole('region', { name: 'Global History' }).getByText(`${server.host}/orders`);
  const sendAgain = async () => {
    // Counting first ties the check to this send, as the server keeps the earlier requests. The
    // result "1 of 1 passed" needs the assertion, so this helper is of use only after that step.
    const count = server.requests.length;
    await document().getByText('/orders').click();
    await press('Control+Enter');
    await expect.poll(() => server.requests.length).toBe(count + 1);
    await shows('1 of 1 passed');
  };
  // The link names the program that the process really runs: the package's own Node, not one found
  // on the machine.
  expect(await readlink(`/proc/${application.coreProcess}/exe`)).toBe('/opt/pelmor/runtime/node');

  // History is off at first. The command came with the package, so there is nothing to install or to take away.
  await shows('Send your first request in under a minute.');
  await press('Control+,');
  await button('Request History').click();
  await page.getByText('Installed', { exact: true }).scrollIntoViewIfNeeded();
  expect(await page.getByText(/^(Uninstall|Instructions)$/).count()).toBe(0);
  await tab('Settings').click({ button: 'middle' });

  // A curl command, taken as it is, becomes a project and is sent.
  await page
    .getByRole('textbox', { name: 'Or paste a curl command' })
    .fill(`curl http://${server.host}/orders -H 'Authorization: Bearer ${TOKEN}'`);
  await button('Convert').click();
  await page.getByRole('checkbox', { name: 'becomes {{baseUrl}}' }).uncheck();
  await button('Create orders.pelm and open it').click();
  await page.locator('.pelmor-document:focus').getByText(TOKEN).waitFor();
  await press('Control+Enter');
  await shows('200 OK');
  await shows('blue mug');
  // The application chooses the project's name, so it is read from the folder.
  const [name = ''] = await readdir(join(application.home, 'Pelmor'));
  const project = join(application.home, 'Pelmor', name);
  // A missing file reads as empty text, so a poll can wait for a file that is not written yet.
  const read = (path: string) => readFile(join(project, path), 'utf8').catch(() => '');
  const git = (...words: string[]) =>
    execFileSync('git', words, { ...asNewcomer(application), cwd: project, encoding: 'utf8' });

  // Its token moves into a private variable.
  await document().getByText(TOKEN).click();
  await press('End');
  // One Backspace for each character of the token, from the end of its line.
  for (const _ of TOKEN) await press('Backspace');
  // insertText enters the text without key presses, so no key handling can add to the braces.
  await page.keyboard.insertText('{{token}}');
  await document()
    .locator('[data-variable]')
    .click({ modifiers: ['Control'] });
  await button('Add Environment').click();
  await type('local\n');
  await page.getByRole('textbox', { name: 'New key' }).fill('token');
  // The keys go on from the name field to another control and back by one to where the value is
  // typed. That the token then appears in the private file proves the path.
  for (const key of ['Tab', 'Tab', 'Space', 'Shift+Tab']) await press(key);
  await type(`${TOKEN}\n`);
  await expect.poll(() => read('.pelmor/env-private.yaml')).toContain(TOKEN);
  await press('Control+w');
  // Until an environment is chosen, `{{token}}` has no value, and the server would answer 401.
  await button('No environment').click();
  await page.getByRole('option', { name: 'local' }).click();

  // An assertion.
  await document().locator('> p').last().click();
  await type('/assertions');
  await page.getByRole('option', { name: 'Assertions' }).waitFor();
  await type('\nstatus\n200');
  await press('Control+s');
  await application.answer('Save');
  // The `s` flag lets the dot cross line ends, so the variable must come before the assertions
  // anywhere in the file.
  await expect.poll(() => read('orders.pelm')).toMatch(/\{\{token\}\}.*assertions/s);
  await sendAgain();

  await tab('Global History').click();
  await recorded().waitFor();

  await press('Control+Shift+F');
  const search = page.getByRole('search', { name: 'Find in files' });
  await search.getByRole('textbox', { name: 'Find' }).fill('{{token}}');
  await search.getByText('1 match in 1 file').waitFor();
  await search.getByText('orders.pelm').waitFor();

  // Git needs a name and an address to commit, and the newcomer's home has none. The application's
  // Git and the `git` helper both read this home.
  await writeFile(join(application.home, '.gitconfig'), '[user]\nname = Ada\nemail = ada@example.com\n');
  await tab('Source Control').click();
  await button('Initialize Repository').click();
  await button('Stage all').click();
  await page.getByRole('textbox', { name: 'Commit message' }).fill('List the orders');
  await button(/^Commit \(/).click();
  const commit = () => page.getByRole('treegrid', { name: 'Commit history' }).getByText('List the orders');
  await commit().waitFor();
  expect(git('log', '--patch')).toContain('{{token}}');
  // Everything was staged, so this shows that the file with the private value stayed out of the
  // commit.
  expect(git('log', '--patch')).not.toContain(TOKEN);

  await press('Control+j');
  await page.locator('.xterm textarea:focus').waitFor({ state: 'attached' });
  const sent = server.requests.length;
  await type('pelmor run orders.pelm --env .pelmor/env-private.yaml; echo "code $?"; touch notes.txt\n');
  // The typed line itself shows `code $?`, which has no digit, so only the printed result can
  // match.
  await expect.poll(terminal).toMatch(/code \d/);
  expect(await terminal()).toContain('code 0');
  expect(server.requests).toHaveLength(sent + 1);

  await tab('File Explorer').click();
  await row('notes.txt').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await application.answer('Delete');
  await row('notes.txt').waitFor({ state: 'detached' });
  // The deleted file went to the desktop's trash and was not erased.
  expect(await readdir(join(application.home, '.local/share/Trash/files'))).toHaveLength(1);

  await application.restart();
  page = application.page;
  await document().getByText('{{token}}').waitFor();
  await row('orders.pelm').waitFor();
  await tab('Global History').click();
  await recorded().waitFor();
  await sendAgain();
  await tab('Source Control').click();
  await commit().waitFor();
  // Neither the sends, the command-line run nor the restart left a change behind. This has to come
  // before the next step, which writes `.mcp.json` into the project.
  expect(git('status', '--porcelain')).toBe('');

  await button('Initialize MCP').click();
  await shows('MCP ready');
  expect(await read('.mcp.json')).toContain('"command": "pelmor"');
});
