/*
 * Follows environments through the whole application: from a click on a variable in a document,
 * through the tab where they are edited, to the YAML files and back. The first test covers editing
 * by keyboard, files that change or break meanwhile, and an active environment that disappears.
 * The second makes saving fail and then quits with edits that are still open. Both read the files
 * themselves to see what was saved, and both depend on the order of their steps, since every step
 * builds on the state left by the one before.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { parse } from 'yaml';
import { Application } from './harness';
import { request } from './requestDocuments';

let application: Application;
afterEach(() => application.close());
const at = (name: string) => join(application.project ?? '', '.pelmor', name);
/**
 * A file that can't be read, perhaps because it isn't there yet, gives null, so that polling can
 * go on. Broken YAML still fails.
 */
const saved = (half: string) => readFile(at(`env-${half}.yaml`), 'utf8').then(parse, () => null);
const SOON = { timeout: 10_000 };

test('environments are made by keyboard, follow their files, and are saved when the tab closes', async () => {
  application = await Application.start({
    files: {
      'a.pelm': '{{host}} is in {{region}}\n',
      'b.pelm': request('GET', 'http://127.0.0.1:1'),
      '.env': 'host=h',
    },
  });
  const { page } = application;
  const keys = async (...names: string[]) => {
    for (const name of names) await page.keyboard.press(name);
  };
  const editor = await application.open('a.pelm');
  const clickVariable = (name: string) =>
    editor.locator(`[data-variable="${name}"]`).click({ modifiers: ['Control'] });
  await clickVariable('region');
  await page.getByRole('button', { name: 'Add Environment' }).press('Enter');
  await page.keyboard.type('staging\n');
  const newKey = page.getByRole('textbox', { name: 'New key' });
  // The key is filled in from the variable that was clicked in the document.
  expect(await newKey.inputValue()).toBe('region');
  await newKey.fill('version');
  await keys('Tab');
  // The leading space and the "#c" must arrive as part of the value, though plain YAML would drop
  // the space and take the rest for a comment.
  await page.keyboard.type(' 1.10 #c\ntoken');
  // Two tabs lead past the value to the switch that makes the row private, and Shift+Tab leads
  // back to the value before the secret is typed.
  await keys('Tab', 'Tab', 'Space', 'Shift+Tab');
  await page.keyboard.type('secret\n');
  await expect.poll(() => saved('private'), SOON).toEqual({ staging: { variables: { token: 'secret' } } });
  expect(await saved('public')).toEqual({ staging: { variables: { version: ' 1.10 #c' } } });
  expect(await page.getByRole('textbox', { name: 'Value of token' }).inputValue()).not.toContain('secret');

  const version = page.getByRole('textbox', { name: 'Value of version' });
  await version.fill('mine');
  // The file changes below an edit of the same variable. Keeping the edit must settle "version"
  // alone and still take over "pulled", which the other side has added.
  await writeFile(at('env-public.yaml'), 'staging: { variables: { version: theirs, pulled: 1 } }');
  await page.getByRole('button', { name: 'Keep My Changes' }).click();
  await page.getByRole('textbox', { name: 'Value of pulled' }).waitFor();
  expect(await saved('public')).toEqual({ staging: { variables: { version: 'mine', pulled: 1 } } });

  // The list is never closed, so the file can't be parsed. Editing is locked until it can be read
  // again, also for "version", which is in the public file.
  await writeFile(at('env-private.yaml'), 'staging:\n  variables: [');
  await page.getByText(/env-private\.yaml can't be read.* line 2/).waitFor();
  expect(await version.isDisabled()).toBe(true);
  await writeFile(at('env-private.yaml'), 'staging: { variables: { token: mended } }');
  await expect.poll(() => version.isDisabled(), SOON).toBe(false);

  // With "staging" active, the click on "region", which it lacks, leads straight to the field for
  // the new value.
  await page.evaluate('bridge.env.setActive("staging")');
  await application.open('a.pelm');
  await clickVariable('region');
  await page.locator('[aria-label="New value"]:focus').waitFor();
  await page.keyboard.type('eu\n');
  await application.open('a.pelm');
  await clickVariable('host');
  await page.getByText('host has its value from a .env file').waitFor();
  // Closing the tab must save "region" too; the file is read only once the tab is gone.
  await keys('Control+w');
  await page.getByRole('tab', { name: 'Environments' }).waitFor({ state: 'detached' });
  const variables = { version: 'mine', pulled: 1, region: 'eu' };
  expect(await saved('public')).toEqual({ staging: { variables } });

  // The active environment vanishes from both files. The request must then stop with a question
  // and not go out without its variables.
  for (const half of ['public', 'private']) await writeFile(at(`env-${half}.yaml`), 'other: {}');
  await page.getByRole('button', { name: '"staging" is missing' }).waitFor();
  await (await application.open('b.pelm')).press('Control+Enter');
  await page.getByText('is missing. Choose the environment to use instead').waitFor();
  await page.getByRole('button', { name: 'Select Environment' }).click();
  await page.getByRole('alert').getByText('Choose another environment').waitFor();
  await page.getByRole('option', { name: 'None' }).click();
  await page.getByRole('button', { name: 'No environment' }).waitFor();
});

test('a save that fails keeps the edit and is asked about; quitting waits for one that works', async () => {
  const environments = 'dev: { displayName: Dev, variables: { a: old } }\nqa: {}\nlive: {}';
  const files = { 'a.pelm': '{{a}}\n', '.pelmor/env-public.yaml': environments };
  application = await Application.start({ files });
  const { page } = application;
  await (await application.open('a.pelm')).locator('[data-variable]').click({ modifiers: ['Control'] });
  const value = page.getByRole('textbox', { name: 'Value of a' });
  await value.fill('new');
  // A folder in the place of the private file makes the save fail, even though the edit belongs to
  // the public one.
  await mkdir(at('env-private.yaml'));
  await page.keyboard.press('Control+w');
  await application.answer('Cancel');
  await rm(at('env-private.yaml'), { recursive: true });
  await expect.poll(() => value.isDisabled(), SOON).toBe(false);
  expect(await value.inputValue()).toBe('new');
  await value.fill('newer');
  // Enter adds a row without a key. It gets a value but can't be saved until it has a name.
  await page.getByRole('textbox', { name: 'Key', exact: true }).press('Enter');
  await page.getByRole('textbox', { name: 'Value of', exact: true }).fill('1');
  await page.getByRole('textbox', { name: 'New key' }).fill('waiting');
  await page.getByRole('textbox', { name: 'New value' }).fill('two\nlines');
  // Without "void", evaluate would wait for the promise of quitting, which stays open while the
  // question is on screen.
  await page.evaluate('void bridge.menuQuit()');
  // The row without a key still stands in the way, so the application asks a second time, and
  // cancelling leaves time to name it.
  await application.answer('Save All & Quit');
  await application.answer('Cancel');
  await page.getByRole('textbox', { name: 'Key', exact: true }).nth(1).fill('named');
  // The first click closes the line below "dev", and "live" moves below the pointer.
  const qa = await page.getByRole('button', { name: 'qa' }).boundingBox();
  if (qa) await page.mouse.dblclick(qa.x + 9, qa.y + qa.height - 3);
  await page.keyboard.type('test\n');
  await page.getByRole('button', { name: 'New Environment' }).click();
  // The name isn't confirmed with Enter; quitting has to take it over as it stands.
  await page.keyboard.type('typed');
  await application.quit();
  const variables = { a: 'newer', named: '1', waiting: 'two\nlines' };
  const dev = { displayName: 'Dev', variables };
  expect(await saved('public')).toEqual({ dev, test: {}, live: {}, typed: {} });
});
