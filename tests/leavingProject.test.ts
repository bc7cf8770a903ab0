/*
 * Checks that work begun in one project ends up there, even when the window has moved on to
 * another. Before each test, two git repositories are set up with the same files and the same
 * unfinished changes, and the state of the second is recorded. A test starts something in left,
 * often slowed down so that it is still under way, and usually switches with openNext before it
 * looks at the result. It waits for the effect in left first, and only then compares next with the
 * record. As the names are the same in both, work that went to the wrong project would find
 * matching files there and show up as a difference.
 */
import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { withPelmorRules } from '@pelmor/engine/node';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { TestRepository } from '../apps/desktop/src/testing/TestRepository';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';

const FILES = {
  '.gitignore': withPelmorRules(''),
  'a.pelm': '',
  'one.txt': 'committed\n',
  '.pelmor/env-public.yaml': 'dev: {}\n',
  '.pelmor/env-staging-public.yaml': 'dev: { variables: { host: old } }\n',
  '.pelmor/env-staging-private.yaml': 'dev: { variables: { token: secret } }\n',
};
/**
 * In milliseconds. It has to outlast the switch to the other project, or the work would be done
 * before the window leaves and the test would prove nothing.
 */
const SLOWLY = 1500;

vi.setConfig({ testTimeout: 120_000 });

let application: Application;
let page: Page;
/** Two projects with files of the same names, and with work that isn't committed. The window shows the first. */
let left: TestRepository;
let next: TestRepository;
let untouched: object;

/**
 * The exact name matters, as one name can be part of another: Delete and Delete profile staging
 * are on the screen in the same test.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const poll = <Value>(look: () => Value) => expect.poll(look, { timeout: 30_000 });
/**
 * The bare repository beside the project, which beforeEach creates and which stands in for a
 * server.
 */
const remoteOf = ({ folder }: TestRepository) => new TestRepository(`${folder}.git`);

/**
 * Gathers what misdirected work could change: commits, staged changes, remotes, published
 * branches, files and the active environment. A file that doesn't exist counts as false, so one
 * that appears by mistake makes a difference too. The two names added to those of FILES are files
 * that the tests cause to be written.
 */
async function contentsOf(repository: TestRepository): Promise<object> {
  const { directories } = await page.evaluate<{ directories: Record<string, { activeEnv?: string }> }>(
    'bridge.state.get()',
  );
  return {
    commits: repository.git('log', '--format=%s'),
    staged: repository.git('diff', '--cached'),
    remotes: repository.git('remote', '-v'),
    published: remoteOf(repository).git('for-each-ref'),
    files: [...Object.keys(FILES), '.pelmor/env-private.yaml', '.pelmor/env-renamed-public.yaml'].map(
      (name) => existsSync(join(repository.folder, name)) && repository.read(name),
    ),
    environment: directories[repository.folder]?.activeEnv,
  };
}

/** As the user does. */
async function openNext(): Promise<void> {
  // Goes through the picker, and returns once the window shows the name of the other project, so
  // that what follows happens there.
  await page.keyboard.press('Control+Alt+o');
  await page.getByRole('combobox').fill(basename(next.folder));
  await page.keyboard.press('Enter');
  await button(basename(next.folder)).waitFor();
}

beforeAll(async () => {
  application = await Application.start();
  page = application.page;
  await page.getByRole('tab', { name: 'Source Control' }).click();
});
afterAll(() => application.close());

let tests = 0;
beforeEach(async () => {
  // The number gives each test folders of its own, such as left1 and next1, then left2 and next2.
  tests += 1;
  await application.hold({});
  [left, next] = [`left${tests}`, `next${tests}`].map((name) => {
    const repository = TestRepository.create(join(application.folder, name));
    TestRepository.create(`${repository.folder}.git`, '--bare');
    // Leaves one.txt changed but not staged, and two.txt new and staged, which is the one staged
    // file that is awaited below.
    repository.commit('First', FILES);
    repository.write({ 'one.txt': 'half done\n', 'two.txt': 'half done\n' });
    repository.git('add', 'two.txt');
    return repository;
  }) as [TestRepository, TestRepository];
  // Only next has a remote from the start. The test that links one needs left to be without.
  next.git('remote', 'add', 'origin', remoteOf(next).folder);
  // The order counts: next is opened once so that the application knows it, and left comes last so
  // that the window shows it.
  for (const { folder } of [next, left])
    await page.evaluate(`bridge.state.setActiveProject(${JSON.stringify(folder)})`);
  await page.getByText('Staged (1)').waitFor();
  // Taken after next was open, so what opening it changes is already part of the record.
  untouched = await contentsOf(next);
});

test('a commit that waits for staging', async () => {
  // Git runs the clean filter when it stages one.txt. The filter sleeps for 1.5 seconds and then
  // passes the content on unchanged. Both settings lie within .git, so they don't show up as
  // changes of the project.
  left.write({ '.git/info/attributes': 'one.txt filter=slow\n' });
  left.git('config', 'filter.slow.clean', `sleep ${SLOWLY / 1000}; cat`);
  await button('Stage all').click();
  await page.getByRole('textbox', { name: 'Commit message' }).fill('Mine');
  await page.keyboard.press('Control+Enter');
  await openNext();
  // Both files must be in the commit. Made before the staging was done, it would contain only
  // two.txt.
  await poll(() => left.git('show', '--format=%s', '--name-only')).toMatch(/^Mine\s+one.txt\s+two.txt$/);
  expect(await contentsOf(next)).toEqual(untouched);
});

test('the question before a discard', async () => {
  await application.hold({ 'git:discard': SLOWLY });
  await button('Discard all changes').click();
  await openNext();
  // The window shows next by now, so the question has to say which project it is about.
  await page.getByText(`This is about the project ${left.folder}.`).waitFor();
  await application.answer('Discard');
  await poll(() => left.read('one.txt')).toBe('committed\n');
  expect(await contentsOf(next)).toEqual(untouched);
});

test('the question before a discard comes when the next message is written', async () => {
  await application.hold({ 'git:discard': 500 });
  await button('Discard all changes').click();
  const message = page.getByRole('textbox', { name: 'Commit message' });
  await message.click();
  const words = 'Each space would press a button';
  // The 31 characters take about 1.5 seconds at 50 milliseconds each, so the question, held back
  // for 500, comes in the middle of the typing. If it took the focus, the rest of the words would
  // be missing from the message.
  await page.keyboard.type(words, { delay: 50 });
  expect(await message.inputValue()).toBe(words);
  await application.answer('Discard');
  await poll(() => left.read('one.txt')).toBe('committed\n');
});

test('a branch that is published once its remote is linked', async () => {
  const url = 'https://git.example/left.git';
  // Git replaces the address with a local folder, so nothing goes over the network. Both projects
  // know the same address, each with its own folder behind it, so a push from the wrong one would
  // succeed and be seen in the branches of next.
  left.git('config', `url.${remoteOf(left).folder}.insteadOf`, url);
  next.git('config', `url.${remoteOf(next).folder}.insteadOf`, url);
  await application.hold({ 'git:setRemoteUrl': SLOWLY });
  await button('Link a remote repository').click();
  await page.keyboard.type(`${url}\n`);
  await openNext();
  await poll(() => remoteOf(left).git('for-each-ref')).toContain('refs/heads/main');
  expect(await contentsOf(next)).toEqual(untouched);
});

test.each(['deleted', 'renamed'])('a profile that is %s right after an edit', async (what) => {
  await button('No environment').click();
  await button('Edit Environments').click();
  await button('Profile: default').click();
  await button('staging').click();
  await page.getByRole('textbox', { name: 'Value of host' }).fill('new');
  // Set after the edit and before the profile changes, so that saving the new value and renaming
  // or deleting the profile overlap.
  await application.hold({ 'env:saveEdits': SLOWLY });
  if (what === 'renamed') {
    await button('staging').press('Enter');
    await page.getByRole('textbox', { name: 'Profile name' }).fill('renamed');
    await page.keyboard.press('Enter');
  } else {
    // Less than SLOWLY, so a save that is held back can't be done yet when the deletion begins.
    await page.waitForTimeout(900);
    await button('Profile: staging').click();
    await button('Delete profile staging').click();
    await button('Delete').click();
  }
  await openNext();
  const isThere = (name: string) => existsSync(join(left.folder, `.pelmor/env-${name}-private.yaml`));
  // The old private file has to go in both cases. Only a rename leaves one under the new name.
  await poll(() => isThere('staging')).toBe(false);
  expect(isThere('renamed')).toBe(what === 'renamed');
  expect(await contentsOf(next)).toEqual(untouched);
});

test('a new variable that is not added yet', async () => {
  const newKey = page.getByRole('textbox', { name: 'New key' });
  const editEnvironments = async () => {
    await button('No environment').click();
    await button('Edit Environments').click();
    await newKey.waitFor();
  };
  await editEnvironments();
  await newKey.fill('mine');
  await openNext();
  // The next project has no tabs, and shows that once they have been read.
  await page.getByText('Quick open file').waitFor();
  await editEnvironments();
  // The key that was typed in left must not appear in the same field of next.
  expect(await newKey.inputValue()).toBe('');
  await page.keyboard.press('Control+w');
  // The answer is given while next is shown, and still the variable belongs in the file of left.
  await application.answer('Save');
  await poll(() => left.read('.pelmor/env-public.yaml')).toContain('mine');
  expect(await contentsOf(next)).toEqual(untouched);
});

test('the secrets of a pasted curl command', async () => {
  const document = await DocumentDriver.open(application, join(left.folder, 'a.pelm'));
  await document.paste(`curl http://localhost:1/a -u ada:password`);
  await application.hold({ 'env:merge': SLOWLY });
  await button('Move them there').click();
  await openNext();
  const secrets = '.pelmor/env-private.yaml';
  // The merge creates this file, so its existence is checked before each read.
  await poll(() => existsSync(join(left.folder, secrets)) && left.read(secrets)).toContain('password');
  // Moving the secrets also makes default the active environment of left. That is polled on its
  // own, as it needn't come together with the file.
  await poll(() => contentsOf(left)).toMatchObject({ environment: 'default' });
  expect(await contentsOf(next)).toEqual(untouched);
});
