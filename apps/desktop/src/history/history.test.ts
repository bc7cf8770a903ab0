/*
 * Drives the history through a test core's bridge against real folders on disk, so queueing, file
 * names, retention and link checks are tested together. One core serves all tests, while each test
 * gets a new project folder and so starts without history. Where a test needs a damaged file or
 * one under an older name, it writes that file directly and then looks at it through the bridge.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Bridge, HistoryEntry } from '@pelmor/contract';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';
import { fnv1aHex, historyFileName, legacyHistoryFileName } from './historyFileName';

let core: TestCore;
let history: Bridge['history'];
let [project, folder, document] = ['', '', ''];
beforeAll(async () => {
  core = await startTestCore();
  history = core.bridge.history;
});
afterAll(() => core.close());
beforeEach(async () => {
  project = await mkdtemp(join(core.folder, 'project-'));
  [folder, document] = [join(project, '.pelmor/history'), join(project, 'login.pelm')];
});

/**
 * It has no request, so an append stores it without looking for attachments.
 */
const entry = (id: string, daysAgo = 0): HistoryEntry => ({
  id,
  timestamp: Date.now() - daysAgo * 86_400_000,
});
/**
 * Newest first, and without expired entries, as `read` returns them.
 */
const idsOf = async (path: string) => (await history.read(project, path)).entries.map(({ id }) => id);

/**
 * A string is written as it stands, which lets a test plant JSON that is cut off.
 */
async function write(path: string, content: unknown = ''): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, typeof content === 'string' ? content : JSON.stringify(content));
}

test('a name is made of the base and the hash of the path in any spelling', () => {
  expect([fnv1aHex(''), fnv1aHex('foobar')]).toEqual(['811c9dc5', 'bf9cf968']);
  // The hash covers the path with forward slashes, in lower case and without the slash at its end.
  // The base keeps its letter case, and each character other than a letter, digit, underscore or
  // hyphen becomes an underscore: "my (1)" gives "my__1_".
  expect(historyFileName('C:\\Api\\my (1).pelm\\')).toBe(
    `my__1_-${fnv1aHex('c:/api/my (1).pelm')}-history.json`,
  );
  expect(legacyHistoryFileName('/api/.pelm')).toBe('unknown-history.json');
});

test('entries that arrive at once are all kept, behind an ignore rule, and old ones go', async () => {
  const ids = Array.from({ length: 25 }, (_, index) => String(index));
  await history.append(project, document, entry('old', 3));
  // None waits for the one before. Without the shared queue, several would read the same list and
  // the last write would drop the others' entries.
  await Promise.all(ids.map((id) => history.append(project, document, entry(id))));
  await history.delete(project, [[document, ['0']]]);
  // Each entry goes in front of those with the same or an earlier time, so 24 comes first and 1
  // last.
  expect(await idsOf(document)).toEqual(ids.slice(1).reverse());
  expect(await readFile(join(project, '.gitignore'), 'utf8')).toContain('**/.pelmor/*');
});

test('a clock that is ahead for a moment hides entries, and deletes none', async () => {
  await history.append(project, document, entry('a'));
  onTestFinished(() => void vi.useRealTimers());
  // Only `Date` is faked: timers that the file work or the bridge may need keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 86_400_000 });
  const [name = ''] = await history.list(project);
  expect([await idsOf(document), (await history.readListed(project, name))?.entries]).toEqual([[], []]);
  vi.useRealTimers();
  expect(await idsOf(document)).toEqual(['a']);
});

// Both orders matter. If "API" comes first, it holds the lower-case name until "api" needs it and
// its file is renamed. If "api" comes first, it stays, and "API" goes straight to its second name.
test.runIf(process.platform === 'linux').each([
  ['API', 'api'],
  ['api', 'API'],
])('documents in %s and %s keep their own history', async (...names) => {
  // The second name of a path that is all in lower case is its first.
  const root = join(tmpdir(), `pelmor-case-${randomUUID()}`);
  const paths = names.map((name) => join(root, name, 'login.pelm'));
  // The files must exist: two documents are told apart by inode, and an owner that can't be found
  // counts as the same document.
  for (const path of paths) await write(path);
  // The second round shows that each document finds its own file again after the names were
  // settled.
  for (const round of [1, 2])
    for (const [at, path] of paths.entries()) await history.append(project, path, entry(`${at}.${round}`));
  const kept = await Promise.all(paths.map(idsOf));
  await rm(root, { recursive: true });
  expect(kept).toEqual([
    ['0.2', '0.1'],
    ['1.2', '1.1'],
  ]);
});

test('a file under the older name is taken over once, and only by its own document', async () => {
  // The older name holds only the base, so any "login.pelm" leads to it and `filePath` decides
  // whose it is. The two entries without a timestamp are dropped on reading.
  await write(join(folder, 'login-history.json'), {
    filePath: document,
    entries: [entry('a'), null, { id: 'x' }],
  });
  expect(await idsOf(join(project, 'other/login.pelm'))).toEqual([]);
  // Reading by the older name moves the file to its hashed name, which is why one file is left
  // below.
  expect((await history.readListed(project, 'login-history.json'))?.entries).toMatchObject([{ id: 'a' }]);
  expect(await readdir(folder)).toEqual([historyFileName(document)]);
  await history.clearAll(project);
  expect(await idsOf(document)).toEqual([]);
});

test('an outline lacks only the bodies, and an append keeps them and the layout', async () => {
  // The text imitates the start of a body field and ends in a backslash, so a search that ignores
  // JSON's escapes would cut in the wrong place.
  const body = 'é",\n        "body": "\\';
  const withBodies = (id: string, text: string): HistoryEntry => ({
    id,
    timestamp: new Date().setHours(12, 0, 0, 0),
    request: { url: 'h', headers: [], body: text },
    response: { body: text, headers: [{ key: 'body', value: 'kept' }] },
  });
  // Indentation and key order must match what an append writes, since the files are compared as
  // text.
  const fileWith = (text: string) =>
    JSON.stringify(
      { version: '1.0.0', filePath: document, entries: ['b', 'a'].map((id) => withBodies(id, text)) },
      null,
      2,
    );
  // The first append writes a new file. The second takes the short way and copies the bytes of "a"
  // behind "b"; equal timestamps allow that.
  for (const id of ['a', 'b']) await history.append(project, document, withBodies(id, body));
  const path = join(folder, historyFileName(document));
  expect(await readFile(path, 'utf8')).toBe(fileWith(body));
  expect((await history.readOutlines(project, [historyFileName(document)])).texts[0]).toBe(fileWith(''));

  // The start of the file still matches, so only parsing the rest reveals the damage and keeps the
  // new entry from being put in front of it.
  await write(path, fileWith(body).slice(0, -20));
  await history.append(project, document, entry('new'));
  expect(await idsOf(document)).toEqual(['new']);
});

test('a file that was cut is set aside', async () => {
  await write(join(folder, historyFileName(document)), '{"entries":[{"id');
  await history.append(project, document, entry('new'));
  expect(await idsOf(document)).toEqual(['new']);
  const aside = (await readdir(folder)).find((name) => name.includes('.broken-')) ?? '';
  expect(await readFile(join(folder, aside), 'utf8')).toBe('{"entries":[{"id');
});

test('nothing is written through a link, and an export replaces no file', async () => {
  const outside = await mkdtemp(join(core.folder, 'outside-'));
  await mkdir(join(project, 'Exports'));
  for (const link of ['.pelmor', 'Exports/linked']) await symlink(outside, join(project, link));
  const documents = ['one', 'two'].map((text) => ({ day: '2026-01-02', name: 'a', text }));
  await expect(history.append(project, document, entry('a'))).rejects.toThrow('leads out of the project');
  // A link is found while writing, so the export reports it as a problem; a refused folder name,
  // as below, makes the whole call fail.
  expect(await history.export(project, ['linked'], documents)).toMatchObject({
    written: 0,
    problem: expect.stringContaining('link'),
  });
  await expect(history.export(project, ['..'], documents)).rejects.toThrow();
  expect(await readdir(outside)).toEqual([]);

  await history.export(project, ['all'], documents);
  const { folder: exported } = await history.export(project, ['all'], documents);
  // Two documents of one name, exported twice: the second export adds its files beside the first
  // two.
  expect(await readdir(join(exported, '2026-01-02'))).toHaveLength(4);
});

test('exported documents sort in the order of sending', async () => {
  // Ten is the smallest count that needs padding: "a 10" would sort before "a 2", but sorts behind
  // "a 02".
  const texts = Array.from({ length: 10 }, (_, index) => String(index));
  const documents = texts.map((text) => ({ day: '2026-01-02', name: 'a', text }));
  const { folder: exported } = await history.export(project, ['chain'], documents);
  const day = join(exported, '2026-01-02');
  const names = (await readdir(day)).sort();
  expect(await Promise.all(names.map((name) => readFile(join(day, name), 'utf8')))).toEqual(texts);
});
