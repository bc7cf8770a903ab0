/*
 * Drives the whole application in two tests: importing requests from a curl command or a dropped
 * file, and setting up a project from files that it already has. Each test starts its own
 * application and hands its closing to onTestFinished, so a failed expectation doesn't leave it
 * running. The results are read mostly outside the window: from the requests that a local server
 * recorded, from the files on disk and from what git would commit. The steps within a test build
 * on each other, as the first one compares two requests that it sent at different times.
 */
import { execFileSync } from 'node:child_process';
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { parse } from 'yaml';
import { recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { Application } from './harness';

/**
 * Sending passes through the window and the network, so the poll gets more time than the default
 * gives it.
 */
const SOON = { timeout: 20_000 };

test('a curl command becomes a project and is sent alike with its secrets moved or not; a failure keeps the text', async () => {
  const { host, requests } = await recordingServer();
  const application = await Application.start();
  onTestFinished(() => application.close());
  const { page } = application;
  const projects = join(application.home, 'Pelmor');
  // The doubled backslashes belong to the template: the text has one before the line break, which
  // continues the shell command, and one before the inner quote. Four values share a marker word,
  // so a single search finds whichever of them is left in a file. The password has a colon of its
  // own, so the user name ends at the first one.
  const command = `curl 'http://${host}/api/pets?k=api&access_token=s3cret%2F4' -uada:s3cret:1 -b 'session_id=s3cret5' \\
    --header='X-Api-Key: api' -H "X-Token: s3cret\\"2" -H 'X-Other-Key: open' --json '{"key":"api"}'`;
  const text = page.getByRole('textbox', { name: 'Paste a curl command', exact: true });
  // Fills in the command on each call, so the step below that expects to find the old text clicks
  // the button itself instead.
  const openDialog = async () => {
    await application.chooseMenu('Help', /^Start/);
    await page.getByRole('button', { name: /^Import Postman/ }).click();
    await text.fill(command);
  };
  // The count is read before anything is sent, so the poll waits for exactly one more request:
  // from 0 to 1 in the first call, from 1 to 2 in the second. The same keys create the project in
  // the dialog and send the request in the document, so the document must have the focus before
  // they are pressed again.
  const createAndSend = async () => {
    const count = requests.length;
    await text.press('Control+Enter');
    await page.locator('.pelmor-document:focus').getByText('X-Other-Key').waitFor();
    await page.keyboard.press('Control+Enter');
    await expect.poll(() => requests.length, SOON).toBe(count + 1);
  };

  await openDialog();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /^Import Postman/ }).click();
  expect(await text.inputValue()).toBe(command);
  await page.getByText('We found 6 secrets').waitFor();
  await rm(projects, { recursive: true, force: true });
  // With a plain file at this path, no folder can be created below it, and the import has to fail.
  await writeFile(projects, 'in the way');
  await text.press('Control+Enter');
  await page.getByText(`No project could be created in ${projects}`).waitFor();
  expect(await text.inputValue()).toBe(command);
  await rm(projects);
  await createAndSend();
  expect(await page.locator('.pelmor-document').first().textContent()).not.toContain('s3cret');
  // The projects folder was cleared above, so its first entry is the project that was just
  // created.
  const [name = ''] = await readdir(projects);
  const git = (...words: string[]) =>
    execFileSync('git', words, { cwd: join(projects, name), encoding: 'utf8' });
  git('init', '-q');
  // Stages whatever the project's ignore rules let through, so the diff is what a first commit
  // would contain. Finding the host in it shows that the search for the marker isn't run on an
  // empty text.
  git('add', '-A');
  expect(git('diff', '--cached')).toContain(host);
  expect(git('diff', '--cached')).not.toContain('s3cret');

  await openDialog();
  await page.getByRole('checkbox', { name: 'becomes {{baseUrl}}' }).uncheck();
  await createAndSend();
  // The two documents were created with different choices in the dialog, and yet must send equal
  // requests.
  expect(requests[0]).toEqual(requests[1]);
  // The escape has to arrive as it was pasted: decoded to a slash, or encoded again as %252F, it
  // would fail here.
  expect(requests[0]?.target).toBe('/api/pets?k=api&access_token=s3cret%2F4');

  await openDialog();
  const dropped = join(application.home, 'Shop.postman_collection.json');
  await writeFile(dropped, '{"item": []}');
  const { x = 0, y = 0 } = (await page.getByRole('region', { name: 'Drop zone' }).boundingBox()) ?? {};
  const devtools = await page.context().newCDPSession(page);
  // Playwright's mouse can't bring a file in from outside, so the events go to the browser
  // directly, in the order of a real drag. The point lies 20 pixels inside the corner of the zone.
  const drop = async (path: string) => {
    const data = { items: [], files: [path], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await devtools.send('Input.dispatchDragEvent', { type, x: x + 20, y: y + 20, data });
  };
  await drop(projects);
  await page.getByText('Pelmor is a folder').waitFor();
  await drop(dropped);
  await page.getByRole('tab', { name: 'Shop.postman_collection.json', selected: true }).waitFor();
  // The collection has no name inside, and Shop.postman_collection.json becomes the folder shop.
  expect(await readdir(projects)).toContain('shop');
}, 120_000);

test('setting a project up, also again, keeps the values that it has or inherits', async () => {
  const application = await Application.start({
    files: {
      'api/openapi.yaml': 'openapi: 3.0.0\ninfo: {title: Pets}\npaths: {/pets: {get: {}}}',
      '.env.example':
        'BASE_URL=http://sample\nCOLOR="red #1"\nREGION=\nAPI_KEY=sample\nOWN_TOKEN=\nSHARED_TOKEN=\n',
      // With the sample's address, the token would go there.
      '.env': 'BASE_URL=http://mine\nOWN_TOKEN=mine\n',
    },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  const at = (half: string) => join(application.project ?? '', `.pelmor/env-${half}.yaml`);
  const read = async (half: string) => parse(await readFile(at(half), 'utf8'));
  const setUp = async () => {
    await page.keyboard.press('Control+Shift+p');
    await page.getByRole('option', { name: 'Set up project from existing files' }).click();
    await page.getByText('api/openapi.yaml: 1 endpoint in 1 group').waitFor();
    await page.getByRole('button', { name: 'Add environment variables and open the spec' }).click();
    await page.getByRole('tab', { name: 'Set up project' }).waitFor({ state: 'detached' });
    await page.getByRole('tab', { name: 'openapi.yaml', selected: true }).waitFor();
  };

  await setUp();
  // BASE_URL and OWN_TOKEN are left out because .env has them. COLOR loses its quotes but keeps
  // the # within them, which would otherwise begin a comment.
  expect(await read('public')).toEqual({
    default: { displayName: 'Default', variables: { COLOR: 'red #1', REGION: '' } },
  });
  // API_KEY has a value in the sample and still arrives empty, as a place to fill in.
  expect(await read('private')).toEqual({ default: { variables: { API_KEY: '', SHARED_TOKEN: '' } } });

  const filledIn = {
    default: { variables: { SHARED_TOKEN: 'above' }, children: { dev: { variables: { API_KEY: 'real' } } } },
  };
  // JSON is also valid YAML, so it can be written to the file as it is.
  await writeFile(at('private'), JSON.stringify(filledIn));
  await page.evaluate('bridge.env.setActive("default.dev")');
  await setUp();
  expect(await read('private')).toEqual(filledIn);
  // Only REGION is added to dev, since what it inherits is empty. COLOR is inherited with a value,
  // as SHARED_TOKEN is in the private half, which therefore stays as it was.
  expect((await read('public')).default.children.dev).toEqual({ variables: { REGION: '' } });
}, 120_000);
