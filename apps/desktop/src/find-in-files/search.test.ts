/*
 * Runs the same cases once with ripgrep and once with the built-in scanner, so that both must find
 * and replace alike. The tests work through the bridge of a started test core, on real files in a
 * temporary project. Each test calls open first, which sets the project that search and textOf
 * then use. The last test stands apart and checks the preview of a long line without a core.
 */
import { mkdir, mkdtemp, readFile, symlink, writeFile } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import type { SearchFilesRequest, SearchMatch } from '@pelmor/contract';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';
import { buildMatchPreview } from './toSearchMatch';

/**
 * Every flag is off, and the cases spread their own flags over it.
 */
const PLAIN = { matchCase: false, matchWholeWord: false, useRegex: false, useMultiline: false };
const regex = { useRegex: true };
const across = { useRegex: true, useMultiline: true };

describe.each(['ripgrep', 'the built-in scanner'])('with %s', (engine) => {
  let core: TestCore;
  let project: string;
  // Counts on through the tests of one engine, so no two of its searches share an id.
  let searchId = 0;
  beforeAll(async () => {
    // Must run before the first search, since the package is imported when ripgrep is about to
    // start. The path leads nowhere, so the spawn fails and the search falls back to the scanner.
    // Unlike vi.mock, doMock isn't hoisted, so it can depend on the engine.
    if (engine !== 'ripgrep') vi.doMock('@vscode/ripgrep', () => ({ rgPath: '/nowhere/rg' }));
    core = await startTestCore();
  });
  afterAll(() => core.close());

  // Makes a new project for each call, so files of earlier tests can't add matches. A name may
  // hold folders, and one with "../" lands beside the project, in the core's folder.
  async function open(files: Record<string, string | Buffer>): Promise<void> {
    project = await mkdtemp(join(core.folder, 'project-'));
    for (const [name, content] of Object.entries(files)) {
      await mkdir(dirname(join(project, name)), { recursive: true });
      await writeFile(join(project, name), content);
    }
    await core.bridge.state.setActiveProject(project);
  }
  async function search(query: string, options: Partial<SearchFilesRequest> = {}) {
    const results: SearchMatch[] = [];
    // Both listeners are set before the search starts, or early events could be missed.
    const stop = core.bridge.onSearchResult(({ result }) => results.push(result));
    const done = core.next('search-files:done');
    core.bridge.startSearch({ ...PLAIN, ...options, query, searchId: ++searchId });
    const [ended] = await done;
    stop();
    return { results, ...(ended as { error?: string; isCut?: boolean }) };
  }
  const textOf = (name: string) => readFile(join(project, name), 'utf8');

  // Each row has the query, its flags, the text, the expected places as line:column+length, the
  // replacement and the text afterwards. Columns count UTF-16 units from 1: the emoji in "😀café"
  // takes two, so "é" is at 6. With a regex, "$3" without such a group becomes empty and "$&"
  // stays as typed. Without one, "$1$" is plain text.
  test.each([
    ['^import', regex, '\ufeffimport a\nimport b', '1:1+6 2:1+6', 'X', '\ufeffX a\nX b'],
    ['a\\s+b', regex, 'a\nb a b', '2:3+3', 'X', 'a\nb X'],
    ['-v', { matchWholeWord: true }, 'ls -v a-v -vv', '1:4+2', 'X', 'ls X a-v -vv'],
    ['b$', regex, 'ab\r\nb c\r\n', '1:2+1', '1\n2', 'a1\r\n2\r\nb c\r\n'],
    ['é', {}, '😀café É', '1:6+1 1:8+1', '$1$', '😀caf$1$ $1$'],
    ['(\\w+) (\\w+)', regex, 'hello world', '1:1+11', '$2-$1x$3$&', 'world-hellox$&'],
    ['(?<=(l))o\\1$', regex, 'lol lo lol\r\nlol', '1:9+2 2:2+2', '$1', 'lol lo ll\r\nll'],
    ['a\\nb', across, 'a\nb a\nb\n', '1:1+3 2:3+3', 'X', 'X X\n'],
    ['a.\nb', { useMultiline: true }, 'a.\r\nb ax\nb', '1:1+5', 'X', 'X ax\nb'],
    ['^', regex, 'a\nb\n', '1:1+0 2:1+0', '> ', '> a\n> b\n'],
    ['a', { matchCase: true }, 'A\u2028a', '1:3+1', '', 'A\u2028'],
  ])('replaces what it finds: %j %j', async (query, flags, text, places, replacement, expected) => {
    // The colon in the name would mislead code that splits a path from its line number at a colon.
    await open({ 'a:1.pelm': text });
    const { results, error } = await search(query, flags);
    expect([
      results.map(({ line, col, matchLength }) => `${line}:${col}+${matchLength}`).join(' '),
      error,
    ]).toEqual([places, undefined]);
    const [path = ''] = results.map((match) => match.path);
    // The search in one file must give the very same matches as the search over the project.
    expect(await core.bridge.searchInFile({ ...PLAIN, ...flags, query, path })).toEqual({ results });
    // Awaited later but set up now, as the event comes while the replacement runs.
    const notified = core.next('document:changed');
    const answer = await core.bridge.replaceInFiles({
      ...PLAIN,
      ...flags,
      query,
      replacement,
      paths: [path],
    });
    expect([answer.replacedCount, await textOf('a:1.pelm')]).toEqual([results.length, expected]);
    expect(await notified).toMatchObject([{ path }]);
  });

  // Each row has the filters and the files they should leave, sorted and joined by blanks.
  test.each<[Partial<SearchFilesRequest>, string]>([
    [{}, 'Makefile lib/c.json src/a.json src/deep/b.txt'],
    [{ fileMask: '*' }, 'Makefile lib/c.json src/a.json src/deep/b.txt'],
    [{ includeHidden: true, fileMask: '*.json' }, '.hidden/d.json lib/c.json src/a.json'],
    [{ dirMask: 'src/' }, 'src/a.json src/deep/b.txt'],
    [{ dirMask: 's*', fileMask: '*.json' }, 'src/a.json'],
    [{ dirMask: '.git', includeHidden: true }, ''],
    [{ dirMask: 'out', fileMask: '!*.json' }, 'Makefile src/deep/b.txt'],
  ])('searches by the filters %j', async (filters, names) => {
    // The files all hold the same word, so the filters alone decide. "f.png" is missing from each
    // row because its extension is excluded, and ".git" stays excluded even with hidden files
    // included.
    const all = [
      'Makefile',
      'src/a.json',
      'src/deep/b.txt',
      'lib/c.json',
      '.hidden/d.json',
      '.git/e.json',
      'f.png',
    ];
    await open(Object.fromEntries(all.map((name) => [name, 'word'])));
    // A link that leads out of the project. Named as the folder, it makes the search cover the
    // whole project and say so, while the file mask still holds.
    await symlink(core.folder, join(project, 'out'));
    const { results, error } = await search('word', filters);
    expect(error).toEqual(filters.dirMask === 'out' ? expect.stringContaining('whole project') : undefined);
    expect(
      results
        .map(({ path }) => relative(project, path))
        .sort()
        .join(' '),
    ).toBe(names);
  });

  test('says what is wrong, and that a list is cut', async () => {
    // 201 matches are one more than the limit. The 40 letters before "!" make "(a+)+$" try a huge
    // number of ways to split them in an engine that backtracks.
    await open({ 'many.txt': 'x\n'.repeat(201), 'slow.txt': `${'a'.repeat(40)}!` });
    expect((await search('(', regex)).error).toMatch(/^Invalid regular expression: /);
    // JavaScript accepts this pattern without the "u" flag, so it passes the check before the
    // search and ripgrep is the one to refuse it.
    if (engine === 'ripgrep')
      expect((await search('\\p{No}\\p{Foo}', regex)).error).toMatch(/^regex parse error:[^~]+not found$/);
    expect((await search('x', { dirMask: 'gone' })).error).toBe('There is no folder gone.');
    expect(await search('x')).toMatchObject({ isCut: true, results: { length: 200 } });
    // Ripgrep's default engine doesn't backtrack and simply finds nothing. The scanner has to give
    // up with an error instead of hanging.
    expect((await search('(a+)+$', regex)).error).toEqual(
      engine === 'ripgrep' ? undefined : expect.stringContaining('too long'),
    );
  });

  test('replaces the one match that was chosen', async () => {
    await open({ 'a.txt': 'x x\nx x x' });
    const request = { ...PLAIN, query: 'x', replacement: 'Y', path: join(project, 'a.txt') };
    expect(await core.bridge.replaceMatch({ ...request, line: 2, col: 3 })).toMatchObject({ success: true });
    expect(await core.bridge.replaceMatch({ ...request, line: 3, col: 1 })).toMatchObject({ success: false });
    expect(await textOf('a.txt')).toBe('x x\nx Y x');
  });

  test('a phrase is found and replaced across the fold of a document, not across the lines of its code', async () => {
    const block = (type: string, body: string) => `\`\`\`pelm\n---\ntype: ${type}\n${body}\n---\n\`\`\`\n`;
    const code = block('codeBlock', 'attrs:\n  body: |-\n    the\n    ticket');
    const prose = 'content: Waits for the\n  ticket here, the ticket there';
    await open({ 'a.pelm': code + block('paragraph', prose), 'b.txt': 'the\nticket' });
    const { results } = await search('the ticket');
    expect(results.map(({ line, col }) => `${line}:${col}`)).toEqual(['13:20', '14:16']);
    const path = join(project, 'a.pelm');
    const request = { ...PLAIN, query: 'the ticket', replacement: 'ticket #42' };
    expect(await core.bridge.replaceInFiles({ ...request, paths: [path] })).toMatchObject({
      replacedCount: 2,
    });
    // The fold is gone because it was part of the match. The value is now quoted, since " #" would
    // begin a comment in plain YAML.
    expect(await textOf('a.pelm')).toBe(
      code + block('paragraph', 'content: "Waits for ticket #42 here, ticket #42 there"'),
    );
  });

  test('leaves and names what it must not write', async () => {
    // The byte for "é" in Latin-1 followed by a blank isn't valid UTF-8, so writing the file back
    // as text would damage it.
    const latin = Buffer.from('caf\xe9 x', 'latin1');
    await open({ 'latin.txt': latin, 'plain.txt': 'x', '../outside.txt': 'x' });
    await symlink(join(core.folder, 'outside.txt'), join(project, 'link.txt'));
    // The two are "latin.txt" and "plain.txt": a link isn't followed, and "outside.txt" lies
    // beside the project.
    expect((await search('x')).results).toHaveLength(2);
    const paths = ['latin.txt', 'link.txt', 'plain.txt'].map((name) => join(project, name));
    const answer = await core.bridge.replaceInFiles({ ...PLAIN, query: 'x', replacement: 'y', paths });
    expect(answer).toMatchObject({
      updatedPaths: [paths[2]],
      failures: [{ path: paths[0] }, { path: paths[1] }],
    });
    // Compared as bytes, because decoding would hide a change to the invalid one.
    expect([await readFile(paths[0] ?? ''), await textOf('link.txt')]).toEqual([latin, 'x']);
    await core.bridge.project.setLocked(project, true);
    // Looks for "y", which the first replacement has put into "plain.txt", so the lock is what
    // prevents a change.
    const locked = await core.bridge.replaceInFiles({
      ...PLAIN,
      query: 'y',
      replacement: 'z',
      paths: paths.slice(2),
    });
    expect(locked.failures).toMatchObject([{ reason: 'The project is locked.' }]);
  });
});

// Of 500 characters 162 remain, and colInPreview must still point at the first digit, which stood
// at index 300.
test('a long line is shown around its match', () => {
  const { preview, colInPreview } = buildMatchPreview(
    `${'a'.repeat(300)}0123456789${'b'.repeat(190)}`,
    300,
    10,
  );
  expect([preview.length, preview.slice(colInPreview, colInPreview + 10)]).toEqual([162, '0123456789']);
});
