import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { TestRepository } from '../apps/desktop/src/testing/TestRepository';
import { Application } from './harness';
import { block } from './requestDocuments';

let application: Application;
let page: Page;
let repository: TestRepository;
afterEach(() => application.close());

const panel = () => page.locator('#main-editor').getByRole('tabpanel');
const button = (name: string) => panel().getByRole('button', { name, exact: true });
const text = (shown: string) => page.getByText(shown).first().waitFor();
const card = (name: string) => page.getByRole('region', { name });
const row = (name: string) => page.locator('[data-scm-row]').filter({ hasText: name }).first();
const poll = <Value>(look: () => Value) => expect.poll(look, { timeout: 15_000 });
const unmerged = () => repository.git('diff', '--name-only', '--diff-filter=U');

async function start(prepare: () => void): Promise<void> {
  application = await Application.start({ files: { 'readme.md': '' } });
  page = application.page;
  repository = TestRepository.create(application.project ?? '');
  // The application adds it to every repository; written later, it would show among some commits' changes.
  await poll(() => existsSync(join(repository.folder, '.gitignore'))).toBe(true);
  prepare();
  await page.getByRole('tab', { name: 'Source Control' }).click();
}

async function openConflict(name: string): Promise<void> {
  // While git merges, the file is listed as changed, and its row shows a diff.
  await page.getByRole('button', { name: /^Conflicts \(/ }).waitFor();
  await row(name).click();
  await page.getByRole('tabpanel', { name: `Conflict: ${name}` }).waitFor();
}

async function finish(name: string, pressed = 'Mark as Resolved'): Promise<void> {
  await button(pressed).click();
  await page.getByRole('tab', { name: `Conflict: ${name}` }).waitFor({ state: 'detached' });
}

const request = (uid: string, url: string) =>
  `\`\`\`pelm\n---\ntype: request\nattrs:\n  uid: ${uid}\ncontent:\n  - type: method\n    content: GET\n  - type: url\n    content: http://localhost/${url}\n---\n\`\`\`\n`;
const document = (owner: string, url: string, note: string) =>
  `---\nowner: ${owner}\n---\n\n# Users\n\nLists them.\n\n${request('a', url)}\nThe end\n${note}`;
const crlf = (lines: string) => lines.replaceAll('\n', '\r\n');

test('a merge of documents is settled card by card, and nothing is lost on the way', async () => {
  await start(() => {
    repository.git('config', 'merge.conflictStyle', 'diff3');
    repository.merge({
      'users.pelm': [
        crlf(document('nobody', 'old', '')),
        crlf(document('ada', 'ours', '\nApples\n')),
        crlf(document('bob', 'theirs', '\nPears\n')),
      ],
    });
  });
  await application.open('users.pelm');
  await openConflict('users.pelm');
  await text('3 conflicts left');
  await poll(() => card('Request').locator('.word-diff').allTextContents()).toEqual(['ours', 'theirs']);
  expect(await card('Request').getByRole('button').allTextContents()).toEqual([
    'Keep Current',
    'Keep Incoming',
  ]);
  await card('File metadata').getByText('Keep Incoming').click();
  await button('Undo last choice').click();
  await card('File metadata').getByText('Keep Current').click();

  await page.getByRole('tab', { name: 'users.pelm', exact: true }).click();
  await page.getByRole('tab', { name: 'Conflict: users.pelm' }).click();
  await text('2 conflicts left');
  await page.getByRole('tab', { name: 'Conflict: users.pelm' }).click({ button: 'middle' });
  await application.answer('Cancel');
  await button('Both').click();
  await text('1 conflict still needs a choice');
  // Saving keeps the work so far, and stages nothing.
  await page.keyboard.press('Control+S');
  await poll(() => repository.read('users.pelm')).toContain(crlf('Apples\n\nPears'));
  expect(unmerged()).toBe('users.pelm');
  await card('Request').getByText('Keep Incoming').click();
  await text('All conflicts resolved.');

  const outside = `${repository.read('users.pelm')}\r\nFrom outside\r\n`;
  repository.write({ 'users.pelm': outside });
  await button('Mark as Resolved').click();
  await button('Discard my choices and reload').click();
  expect(repository.read('users.pelm')).toBe(outside);
  await text('1 conflict left');
  await button('Source').click();
  await button('Accept Incoming Change').click();
  await finish('users.pelm');
  // What is typed at once must not meet the text with its markers.
  expect(await panel().textContent()).not.toContain('<<<<<<<');
  expect(repository.read('users.pelm')).toBe(
    crlf(document('ada', 'theirs', '\nApples\n\nPears\n\nFrom outside\n')),
  );
  await panel().locator('[data-type=request]', { hasText: 'theirs' }).waitFor();
  await page.getByRole('textbox', { name: 'Commit message' }).fill('Merge');
  await page.getByRole('button', { name: 'Commit (1)' }).click();
  await poll(() => repository.git('log', '-1', '--merges', '--format=%s')).toBe('Merge');
});

test('requests that two people added at one place are both kept, each in one piece', async () => {
  const added = (name: string) =>
    `## ${name}\n\n${request(`${name}1`, name)}\n${request(`${name}2`, `${name}/1`)}`;
  const [base, ours, theirs] = [`${request('shop', 'shop')}\n`, added('apples'), added('pears')];
  await start(() => repository.merge({ 'shop.pelm': [base, base + ours, base + theirs] }));
  await openConflict('shop.pelm');
  await text('1 conflict left');
  await button('Keep Both').click();
  await finish('shop.pelm');
  expect(repository.read('shop.pelm')).toBe(`${base}${ours}\n${theirs}`);
});

test('rows that two people added to one table need no choice, on the cards and in the source', async () => {
  const table = (...names: string[]) =>
    `\`\`\`pelm\n---\ntype: headers-table\nattrs:\n  uid: t\ncontent:\n  - type: table\n    rows:\n${names.map((name) => `      - row:\n          - ${name}\n          - "1"\n`).join('')}---\n\`\`\`\n`;
  const versions: [string, string, string] = [
    table('Accept'),
    table('Accept', 'X-Ours'),
    table('Accept', 'X-Theirs'),
  ];
  await start(() => repository.merge({ 'cards.pelm': versions, 'source.pelm': versions }));
  await openConflict('cards.pelm');
  await finish('cards.pelm');
  await openConflict('source.pelm');
  await button('Source').click();
  await finish('source.pelm');
  for (const name of ['cards.pelm', 'source.pelm'])
    expect(repository.read(name)).toBe(table('Accept', 'X-Ours', 'X-Theirs'));
});

test('a section that one side moved and the other edited ends at its new place, as edited', async () => {
  const [first, second] = [request('a', 'old'), `## Pears\n\n${request('b', 'pears')}`];
  const edited = first.replace('old', 'new');
  await start(() =>
    repository.merge({
      'shop.pelm': [`${first}\n${second}`, `${second}\n${first}`, `${edited}\n${second}`],
    }),
  );
  await openConflict('shop.pelm');
  await finish('shop.pelm');
  expect(repository.read('shop.pelm')).toBe(`${second}\n${edited}`);
});

test('choices outlive a crash, and are not written over what changed meanwhile', async () => {
  const versions: [string, string, string] = ['old\n', 'ours\n', 'theirs\n'];
  await start(() => repository.merge({ 'a.txt': versions, 'b.txt': versions }));
  for (const name of ['a.txt', 'b.txt']) {
    await openConflict(name);
    await button('Accept Incoming Change').click();
  }
  // A copy is kept a moment after the last choice.
  await poll(() => readdirSync(join(application.userData, 'autosave')).length).toBe(2);
  await application.crash(async () => repository.write({ 'b.txt': 'From outside\n' }));
  page = application.page;
  await button('Discard my choices and reload').waitFor();
  await button('Mark as Resolved').click();
  await text('Failed to save');
  expect(repository.read('b.txt')).toBe('From outside\n');
  await page.getByRole('tab', { name: 'Conflict: a.txt' }).click();
  await finish('a.txt');
  expect(repository.read('a.txt')).toBe('theirs\n');
});

const picture = (width: number) =>
  Buffer.from(`4749463839610${width}00010080000000ff00ffffff2c00000000010001000002024401003b`, 'hex');

test('other files are resolved in their source, or by keeping one version', async () => {
  const lines = (word: string) => `${word}\n1\n2\n3\n4\n5\n${word}\n`;
  const latin = (word: string) => Buffer.from(`é ${word}\n`, 'latin1');
  await start(() =>
    repository.merge({
      'notes.txt': [lines('old'), lines('ours'), lines('theirs')],
      'logo.gif': [picture(1), picture(2), picture(3)],
      'gone.txt': ['old\n', 'edited\n', null],
      'latin.txt': [latin('old'), latin('ours'), latin('theirs')],
    }),
  );
  await openConflict('notes.txt');
  await text('2 conflicts left');
  repository.write({ 'notes.txt': `${repository.read('notes.txt')}From outside\n` });
  await text('From outside');
  await button('Accept Both Changes').first().click();
  await panel().locator('.cm-line', { hasText: '<<<<<<<' }).click();
  await page.keyboard.press('Control+Shift+K');
  // The forgotten closing marker still counts.
  await poll(() => button('Accept Both Changes').count()).toBe(0);
  await text('Resolve all 1 conflict to continue');
  await page.keyboard.press('Control+Z');
  await button('All Incoming').click();
  await finish('notes.txt');
  expect(repository.read('notes.txt')).toBe(`ours\n${lines('theirs')}From outside\n`);

  await openConflict('logo.gif');
  await text('3 × 1 px');
  await finish('logo.gif', 'Keep Incoming');
  expect(readFileSync(join(repository.folder, 'logo.gif'))).toEqual(picture(3));

  await openConflict('gone.txt');
  await text('Deleted on this side');
  await finish('gone.txt', 'Keep Incoming');
  expect(existsSync(join(repository.folder, 'gone.txt'))).toBe(false);

  await openConflict('latin.txt');
  await panel().getByText("isn't UTF-8 text").waitFor();
  expect(await button('Mark as Resolved').count()).toBe(0);
  expect(unmerged()).toBe('latin.txt');
});

test('branches and the working tree are compared as blocks, lines and pictures', async () => {
  const body = (name: string) =>
    `\n${block('json_body', { uid: 'b', body: `{"id": 1, "name": "${name}"}` })}`;
  const kept = 'one\ntwo\nthree\nfour\n';
  await start(() => {
    repository.commit('First', { 'a.pelm': document('ada', 'old', body('Ada')), 'before.txt': kept });
    repository.git('checkout', '-q', '-b', 'next');
    repository.git('mv', 'before.txt', 'b.txt');
    repository.commit('Second', {
      'a.pelm': document('bob', 'new', `${body('Bob')}Pears {{fileLink|b.txt|b.txt|false}}\n`),
      'b.txt': `${kept}five\n`,
      'c.svg':
        '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><script>top.document.body.remove()</script></svg>',
      'd.txt': 'large\n'.repeat(500_000),
    });
    repository.write({ 'b.txt': crlf(`${kept}5\n`) });
  });
  const changedLines = () => page.locator('[data-row=removed], [data-row=added]').allTextContents();
  await row('b.txt').waitFor();
  await page.keyboard.press('Control+Alt+D');
  await page.getByRole('option', { name: 'main', exact: true }).waitFor();
  await page.keyboard.type('main\nnext\n', { delay: 20 });
  await text('File metadata changed');
  await poll(() => page.locator('.word-diff').allTextContents()).toEqual(['old', 'new', 'Ada', 'Bob']);
  await page.locator('[data-cell=Added]', { hasText: 'Pears' }).getByText('@b.txt').waitFor();
  // Not the code in it, which would take the arrow keys.
  await page.keyboard.press('F6');
  await page.locator('[aria-label="Changed blocks"]:focus').waitFor();

  await page.getByRole('listbox', { name: 'Changed files' }).press('ArrowDown');
  await poll(changedLines).toEqual(['5five']);
  await page.keyboard.press('ArrowDown');
  await text('9 × 9 px');
  await button('Source').click();
  await poll(changedLines).toEqual([expect.stringContaining('<script>')]);
  await page.getByRole('option', { name: 'd.txt' }).click();
  await text('too large to show its changes');

  await row('b.txt').click();
  await text('Working Directory');
  await button('Unified').click();
  await poll(changedLines).toEqual(['5-five', '5+5']);
  repository.write({ 'b.txt': crlf(`${kept}five\nsix\n`) });
  await poll(changedLines).toEqual(['6+six']);

  repository.commit('Third');
  repository.git('mv', 'b.txt', 'e.txt');
  repository.write({ 'e.txt': crlf(`${kept}five\nseven\n`) });
  repository.git('add', '.');
  await row('e.txt').click();
  await poll(changedLines).toEqual(['6six', '6seven']);
  repository.commit('Fourth');
  await text('No changes');
  await poll(changedLines).toEqual([]);
});
