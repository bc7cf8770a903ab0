import { existsSync } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { withPelmorRules } from '@pelmor/engine/node';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { TestRepository } from '../apps/desktop/src/testing/TestRepository';
import { Application } from './harness';

const HOST = 'https://git.example/';

let application: Application;
let page: Page;
afterEach(() => application.close());

const button = (name: string) => page.getByRole('button', { name, exact: true });
const text = (shown: string) => page.getByText(shown).first().waitFor();
const message = () => page.getByRole('textbox', { name: 'Commit message' });
const commits = () => page.getByRole('treegrid', { name: 'Commit history' }).getByRole('row');

/** Addresses below `HOST` lead to the application's own folder. */
async function start(files: Record<string, string>): Promise<string> {
  application = await Application.start({ files });
  page = application.page;
  await writeFile(
    join(application.home, '.gitconfig'),
    `[url "${application.folder}/"]\ninsteadOf = ${HOST}\n`,
  );
  await page.getByRole('tab', { name: 'Source Control' }).click();
  return application.project ?? '';
}

async function commit(subject: string, count: number): Promise<void> {
  await message().fill(subject);
  await button(`Commit (${count})`).click();
  await commits().filter({ hasText: subject }).waitFor();
}

type Gate = ReturnType<typeof createGate>;
/** A command that waits until the gate is open. */
function createGate(name: string) {
  const path = join(application.folder, name);
  return {
    waits: `while [ ! -e '${path}' ]; do sleep 0.05; done`,
    open: () => writeFile(path, ''),
    close: () => rm(path),
  };
}

async function pickBranch(typed: string): Promise<void> {
  await message().press('Control+Alt+B');
  await page.getByRole('combobox').fill(typed);
  await page.keyboard.press('Enter');
}

test('a repository is started, published, and merged with the work of a colleague', async () => {
  const mine = new TestRepository(await start({ 'ü [1].pelm': 'first\n', '-n': '' }));
  const remote = TestRepository.create(join(application.folder, 'remote.git'), '--bare');
  await button('Initialize Repository').click();
  await text('Changes (3)');
  mine.identify().git('symbolic-ref', 'HEAD', 'refs/heads/main');
  await button('Stage all').click();

  mine.write(
    { '.git/hooks/commit-msg': '#!/bin/sh\n! grep -q wip "$1" || { echo "Say more"; exit 1; }\n' },
    0o755,
  );
  await text('Staged (3)');
  await message().fill('wip');
  await page.keyboard.press('Control+Enter');
  await text('Say more');
  expect(await message().inputValue()).toBe('wip');
  await commit('Begin', 3);

  await button('Link a remote repository').click();
  await page.keyboard.type(`${HOST}wrong.git\n`);
  await text("The remote repository wasn't found.");
  await page.getByRole('textbox', { name: 'Repository URL' }).fill(`${HOST}remote.git`);
  await page.keyboard.press('Enter');
  await text('Branch published');
  await text('Up to date');

  const colleague = remote.cloneTo(join(application.folder, 'colleague'));
  colleague.commit('Theirs', { 'ü [1].pelm': 'theirs\n' });
  colleague.git('push');
  mine.write({ 'ü [1].pelm': 'ours\n' });
  await page.getByRole('region', { name: 'Changes' }).getByTitle('ü [1].pelm').focus();
  await button('Stage').click();
  await commit('Ours', 1);
  await message().fill('Next');
  await button('More actions').click();
  await page.getByRole('menuitem', { name: 'Undo Last Commit' }).click();
  await expect.poll(() => message().inputValue()).toBe('Ours\n\nNext');
  await message().fill('Ours');
  await message().press('Control+Enter');
  await button('Push 1 commit').click();
  await text("The remote has commits you don't have yet.");
  await button('Pull').click();
  await text('There are merge conflicts.');
  await text('Conflicts (1)');
  mine.git('checkout', '--ours', '.');
  mine.git('add', '.');
  await commit('Merge', 0);
  await button('Push 2 commits').click();
  await text('Pushed to remote');
  expect(remote.git('log', '--format=%s', '--first-parent')).toBe('Merge\nOurs\nBegin');

  // One path has a tab for each commit, and only one.
  for (const subject of ['Ours', 'Begin', 'Ours']) {
    await commits().filter({ hasText: subject }).click();
    await page.getByRole('treegrid').getByTitle('ü [1].pelm •').click();
  }
  await expect.poll(() => page.getByRole('tab', { name: /ü \[1]\.pelm/ }).count()).toBe(2);
  await commits().filter({ hasText: 'Theirs' }).hover();
  await text('1 file changed, 1 insertion(+), 1 deletion(-)');
}, 120_000);

test('what is typed around a merge joins it once its conflicts are resolved', async () => {
  const project = await start({ 'a.pelm': '', 'b.pelm': '', 'c.pelm': '' });
  const mine = TestRepository.create(project);
  const versions = ['One\n\nTwo\n\nLast\n', 'Eins\n\nTwo\n\nLast\n', 'Uno\n\nDos\n\nLast\n'] as const;
  mine.merge({ 'a.pelm': [...versions], 'b.pelm': [...versions], 'c.pelm': [...versions] });
  mine.git('merge', '--abort');
  const typeInto = async (name: string, place = 'Last', ...keys: string[]) => {
    const editor = await application.open(name);
    await editor.getByText(place).click();
    for (const key of [...keys, 'End']) await page.keyboard.press(key);
    await page.keyboard.type(' typed');
  };
  await typeInto('a.pelm');
  expect(() => mine.git('merge', 'theirs')).toThrow();
  await button('Keep My Changes').click();
  await text("Resolve the file's merge conflicts first");
  // These show their conflict.
  await typeInto('b.pelm');
  await typeInto('c.pelm', '<<<', 'Control+Home', 'ArrowDown', 'ArrowDown', 'ArrowDown');
  for (const [name, expected] of Object.entries({
    'a.pelm': ['Eins', 'Dos', 'Last typed'],
    'b.pelm': ['Eins', 'Dos', 'Last typed'],
    'c.pelm': ['<<<<<<<', 'Eins', 'Uno typed', 'Dos', 'Last'],
  })) {
    mine.commit('Merge', { [name]: 'Eins\n\nDos\n\nLast\n' });
    await application.open(name);
    await page.locator('[role=tabpanel]:visible').getByRole('button', { name: 'Keep My Changes' }).click();
    await page.keyboard.press('Control+s');
    const words = () => mine.read(name).match(/<{7}|Eins|Uno.*|Dos|Last.*/g);
    await expect.poll(words).toEqual(expected);
  }
});

test('a clone is switched between branches and repositories, and what was typed stays', async () => {
  const project = await start({ 'readme.md': '' });
  const remote = TestRepository.create(join(application.folder, 'api'));
  remote.commit('First', { 'notes.txt': 'main\n' });
  remote.git('checkout', '-b', 'feature/x');
  remote.commit('Second', { 'notes.txt': 'feature\n' });
  remote.git('checkout', 'main');
  await button('Clone Repository').click();
  await page.keyboard.type(`${HOST}api\n`);
  await application.answer('Stay here');
  const mine = new TestRepository(join(project, 'api')).identify();

  const editor = await application.open('api/notes.txt');
  await editor.pressSequentially('typed ');
  await message().fill('A message');
  await pickBranch('fea');
  await text('Switched to branch "feature/x"');
  await button('Keep My Changes').waitFor();
  expect(await editor.innerText()).toContain('typed main');
  // What is typed after quick open must not reach a picker below it.
  await message().press('Control+Alt+B');
  await page.getByText('Checkout Branch').waitFor();
  await page.keyboard.press('Control+p');
  await page.getByText('Checkout Branch').waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  await pickBranch('a b');
  await text(`"a b" isn't a valid branch name.`);
  await button('feature/x').click();
  await page.getByText('Create branch from…').click();
  await page.keyboard.type('main\ntopic\n', { delay: 20 });
  await text('Created "topic" from "main"');

  await editor.press('Control+s');
  await text('Changes (1)');
  await button('More actions').click();
  await page.getByRole('menuitem', { name: 'Stash…' }).click();
  await page.getByPlaceholder('Stash name').fill('later');
  await page.keyboard.press('Enter');
  await text('On topic: later');
  await button('Pop').click();
  await text('Stash applied');
  await page.keyboard.press('Escape');
  expect(mine.read('notes.txt')).toBe('typed main\n');

  TestRepository.create(project).commit('Outer');
  await page.getByTitle(mine.folder, { exact: true }).and(page.getByRole('button')).click();
  await page.keyboard.type('proj\n', { delay: 20 });
  await commits().filter({ hasText: 'Outer' }).waitFor();
  expect(await message().inputValue()).toBe('');
  await page.getByTitle(project, { exact: true }).and(page.getByRole('button')).click();
  await page.keyboard.type('TOPIC\n', { delay: 20 });
  await commits().filter({ hasText: 'First' }).waitFor();
  expect(await message().inputValue()).toBe('A message');

  // What a terminal clones or deletes shows without a rescan.
  await page.getByTitle(mine.folder, { exact: true }).and(page.getByRole('button')).click();
  const late = remote.cloneTo(join(project, 'more/late'));
  await text('3 in this project');
  await rm(join(late.folder, '.git'), { recursive: true });
  await text('2 in this project');

  await application.restart();
  page = application.page;
  await message().waitFor();
  expect(await message().inputValue()).toBe('A message');
}, 120_000);

test('the keyboard leads to Source Control, stages one file after the other, and commits', async () => {
  const repository = new TestRepository(await start({ 'a.txt': '', 'b.txt': '', 'c.txt': '' }));
  repository.git('init');
  repository.identify();
  await message().waitFor();
  const focused = () => page.evaluate('document.activeElement.title');
  await page.getByRole('tab', { name: 'File Explorer' }).click();
  await page.keyboard.press('Control+Shift+p');
  await page.keyboard.type('commit');
  await page.keyboard.press('Enter');
  await page.locator('textarea:focus').waitFor();
  await page.keyboard.type('Begin');
  await page.getByRole('region', { name: 'Changes' }).getByTitle('a.txt').focus();
  for (const next of ['b.txt', 'c.txt', '.gitignore']) {
    await page.keyboard.press('Tab');
    await page.keyboard.press('Enter');
    await expect.poll(focused).toBe(next);
  }
  await text('Staged (3)');
  await button('Commit (3)').press('Enter');
  await text('Changes committed');
  await page.locator('textarea:focus').waitFor();
});

test('git finishes a commit and a merge when the application ends before it', async () => {
  const mine = TestRepository.create(await start({ a: 'first\n', b: 'first\n' }));
  const { waits, open, close } = createGate('gate');
  mine.write({ '.git/hooks/pre-commit': `#!/bin/sh\necho > .git/begun\n${waits}\n` }, 0o755);
  await button('Stage all').click();
  await message().fill('Begin');
  await page.getByRole('button', { name: /^Commit \([1-9]/ }).click();
  await expect.poll(() => existsSync(join(mine.folder, '.git/begun'))).toBe(true);
  const quit = application.quit();
  await application.answer('Quit Anyway');
  await quit;
  expect(() => mine.git('log')).toThrow('does not have any commits');
  await open();
  await expect.poll(() => mine.git('log', '--all', '--format=%s')).toBe('Begin');
  await application.restart();
  page = application.page;
  await commits().filter({ hasText: 'Begin' }).waitFor();
  await expect.poll(() => message().inputValue()).toBe('');

  const remote = TestRepository.create(join(application.folder, 'remote.git'), '--bare');
  mine.git('remote', 'add', 'origin', remote.folder);
  mine.git('push', '-u', 'origin', 'main');
  remote.cloneTo(join(application.folder, 'colleague')).commit('Theirs', { a: 'theirs\n', c: 'new\n' });
  new TestRepository(join(application.folder, 'colleague')).git('push');
  mine.commit('Ours', { b: 'ours\n', '.gitattributes': 'c filter=slow\n' });
  mine.git('config', 'filter.slow.smudge', `${waits}; cat`);
  await close();
  await button('Pull').click();
  // The first of the merged files is there.
  await expect.poll(() => mine.read('a')).toBe('theirs\n');
  await application.crash(open);
  page = application.page;
  await commits().filter({ hasText: "Merge branch 'main'" }).waitFor();
  expect(mine.git('status', '--short')).toBe('');
}, 120_000);

test('what the user asks for is done as the window showed it, however late its turn comes', async () => {
  const mine = TestRepository.create(await start({ slow: 'first\n', '.gitignore': withPelmorRules('') }));
  const [filter, server, hook] = ['filter', 'server', 'hook'].map(createGate) as [Gate, Gate, Gate];
  mine.commit('First', { '.gitattributes': 'slow filter=slow\n' });
  const remote = TestRepository.create(join(application.folder, 'remote.git'), '--bare');
  mine.git('remote', 'add', 'origin', remote.folder);
  mine.git('push', '-u', 'origin', 'main');
  const colleague = remote.cloneTo(join(application.folder, 'colleague'));
  mine.git('branch', 'experiment');

  // The list doesn't show them as staged yet.
  for (const command of ['clean', 'smudge'])
    mine.git('config', `filter.slow.${command}`, `${filter.waits}; cat`);
  mine.write({ slow: 'second\n', new: '' });
  await text('Changes (2)');
  await button('Stage all').click();
  await message().fill('Second');
  await message().press('Control+Enter');
  await filter.open();
  await text('Committed 2 file(s)');

  await filter.close();
  await pickBranch('experiment');
  await button('Push').click();
  await filter.open();
  await text('Branch main pushed successfully');
  await text('Switched to branch "experiment"');
  expect(remote.git('for-each-ref', '--format=%(refname:short) %(subject)')).toBe('main Second');

  await pickBranch('main');
  await text('Switched to branch "main"');
  colleague.git('pull');
  colleague.commit('Theirs');
  colleague.git('push');
  mine.git('config', 'remote.origin.uploadpack', `${server.waits}; git-upload-pack`);
  mine.write({ '.git/hooks/pre-commit': `#!/bin/sh\ntouch .git/begun\n${hook.waits}\n` }, 0o755);
  mine.write({ new: 'mine\n' });
  mine.git('add', 'new');
  await button('Pull').click();
  await message().fill('Mine');
  await button('Commit (1)').click();
  await expect.poll(() => existsSync(join(mine.folder, '.git/begun'))).toBe(true);
  await server.open();
  await commits().filter({ hasText: 'Theirs' }).waitFor();
  await hook.open();
  await text('The branch has got another commit meanwhile');
  expect(await message().inputValue()).toBe('Mine');
}, 120_000);
