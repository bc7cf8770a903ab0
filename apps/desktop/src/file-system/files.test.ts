/*
 * Tests file operations through the bridge of one running core, on real files in a temporary
 * project. All tests share that core and its project folder, so what one leaves behind is there
 * for the next, and several remove what would disturb later ones. Answers to dialogs are queued in
 * `core.shell.answers` before the call that asks, and are used up in order.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, readdir, readFile, readlink, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
let project: string;
const at = (...parts: string[]) => join(project, ...parts);
const read = (path: string) => readFile(at(path), 'utf8');

beforeAll(async () => {
  core = await startTestCore();
  // A project may itself lie in a folder that is never watched inside of one.
  project = join(core.folder, 'build', 'shop');
  await mkdir(at('api/users'), { recursive: true });
  // Stands in for the system's trash by deleting outright. Without `force`, rm rejects when the
  // path doesn't exist.
  core.shell.trash = (path) => rm(path, { recursive: true });
  // Has to be queued before the key press that opens the folder dialog.
  core.shell.chosenPaths.push([project]);
  core.window.page.press('o', { control: true });
  // Without this wait, the first test could start before the project is open.
  await core.next('folder:opened');
});
afterAll(() => core.close());

/**
 * The path goes into the block as it is given, so the caller decides how it is quoted.
 */
const link = (path: string) =>
  `\`\`\`pelm\n---\ntype: linkedBlock\nattrs:\n  blockUid: 8f14e45f-ceea-467f-a6d0-4b2b1c2d3e4f\n  originalFile: ${path}\n---\n\`\`\`\n`;

test('a level of the tree shows folders first, with the marks of git', async () => {
  const git = (...args: string[]) => execFileSync('git', args, { cwd: project, stdio: 'pipe' });
  await writeFile(at('b.txt'), 'one');
  git('init');
  git('add', '.');
  // The identity is passed along because the machine may have none configured, and git would then
  // refuse to commit.
  git('-c', 'user.name=a', '-c', 'user.email=a@b', 'commit', '-m', 'first');
  // Changed after the commit, so git reports it as modified in the working directory.
  await writeFile(at('b.txt'), 'two');
  // By default, git quotes and escapes a name like this in its status output. The mark checked
  // below only appears if it is turned back into the real path.
  await writeFile(at('ü new.txt'), '');
  const tree = () => core.bridge.files.tree(project);
  // Polled because a tree may come without marks when git takes longer than the tree waits for it.
  await expect
    .poll(async () => (await tree())?.aggregatedGitStatus, { timeout: 5000 })
    .toMatchObject({ path: 'b.txt', working_dir: 'M' });
  // The upkeep of .gitignore may come before or after.
  const children = (await tree())?.children?.filter(({ name }) => name !== '.gitignore');
  // Both folders stand before the files, although `b.txt` sorts before neither by rank but only by
  // name among the files.
  expect(children?.map(({ name }) => name)).toEqual(['.git', 'api', 'b.txt', 'ü new.txt']);
  expect(children?.[3]?.git).toMatchObject({ index: '??' });
  expect(await core.bridge.files.tree(at('missing'))).toBeNull();
});

test('a long text arrives whole or not at all', async () => {
  await writeFile(at('long.txt'), 'old');
  // The emoji is cut between its two surrogates. Either half encoded alone would turn into a
  // replacement character.
  const [start, end] = ['x\ud83d', '\ude00y'];
  await core.bridge.files.appendChunk(at('long.txt'), start, true, false);
  // The last chunk hasn't come yet, so the old text must still be in place.
  expect(await read('long.txt')).toBe('old');
  await core.bridge.files.appendChunk(at('long.txt'), end, false, true);
  expect(await read('long.txt')).toBe('x😀y');

  // The emoji takes bytes 1 to 4 in UTF-8, so three bytes end in the middle of it. Only `x` is
  // given back, and the next read starts at byte 1.
  const first = await core.bridge.files.readChunk(at('long.txt'), 0, 3);
  expect(first).toMatchObject({ content: 'x', nextOffset: 1, done: false });
  const rest = await core.bridge.files.readChunk(at('long.txt'), 1, 100);
  expect(rest).toMatchObject({ content: '😀y', done: true });
});

test.each(['utf-16le', 'utf-16be'])('a long text in %s is read in whole characters', async (encoding) => {
  const bytes = Buffer.from('\ufeffx😀ÿ', 'utf16le');
  await writeFile(at('wide.txt'), encoding === 'utf-16le' ? bytes : bytes.swap16());
  // The byte order mark and `x` take two bytes each and the emoji takes bytes 4 to 7. Seven bytes
  // cut it, so the chunk ends at offset 4, and the mark isn't part of the text.
  const first = await core.bridge.files.readChunk(at('wide.txt'), 0, 7);
  expect(first).toMatchObject({ content: 'x', nextOffset: 4, notUtf8: true });
  const rest = await core.bridge.files.readChunk(at('wide.txt'), 4, 100);
  expect(rest).toMatchObject({ content: '😀ÿ', done: true });
  expect(await core.bridge.files.read(at('wide.txt'))).toBe('x😀ÿ');
});

test('new entries take the first free name, directly in their folder', async () => {
  // Runs the same creation twice, one after the other, so the second call finds the first name
  // taken.
  const names = async (create: () => Promise<{ name: string }>) => [
    (await create()).name,
    (await create()).name,
  ];
  // The folder `new` doesn't exist before this call, so creating the file has to make it. The
  // number goes before the extension.
  expect(await names(() => core.bridge.files.createPelm(at('new'), 'x.pelm'))).toEqual([
    'x.pelm',
    'x 1.pelm',
  ]);
  // A leading dot starts the name, not an extension, so the number goes to the end.
  expect(await names(() => core.bridge.files.create(at('new'), '.env'))).toEqual(['.env', '.env 1']);
  expect(await core.bridge.files.createDirectory(at('new'), 'untitled')).toBe('untitled');
  expect(await core.bridge.files.createDirectory(at('new'), 'untitled')).toBe('untitled-1');
  // `create` rejects for a name that leaves the folder, whereas `drop` resolves with `success:
  // false`.
  await expect(core.bridge.files.create(at('new'), '../out.txt')).rejects.toThrow('Invalid name');
  expect(await core.bridge.files.drop(at('new'), '../out.txt', new Uint8Array())).toMatchObject({
    success: false,
  });
});

test('a dropped file replaces another only when the user says so', async () => {
  await writeFile(at('taken.txt'), 'mine');
  const drop = () => core.bridge.files.drop(project, 'taken.txt', new TextEncoder().encode('dropped'));
  // The first drop takes Cancel and the second takes Replace.
  core.shell.answers.push('Cancel', 'Replace');
  expect(await drop()).toMatchObject({ success: false });
  expect(await read('taken.txt')).toBe('mine');
  expect(await drop()).toMatchObject({ name: 'taken.txt', path: at('taken.txt') });
  expect(await read('taken.txt')).toBe('dropped');
});

test('a dropped folder is copied with its links, and never into itself', async () => {
  const dropped = join(core.folder, 'dropped');
  await mkdir(join(dropped, 'inner'), { recursive: true });
  await writeFile(join(dropped, 'inner/a.txt'), 'a');
  // Three cases of links: one that leads nowhere, one that leads back to the dropped folder and
  // would make a copy endless if followed, and one to an ordinary file.
  for (const [name, target] of Object.entries({ broken: 'nowhere', up: '..', file: 'a.txt' })) {
    await symlink(target, join(dropped, 'inner', name));
  }
  expect(await core.bridge.files.dropFolder(project, dropped)).toMatchObject({ success: true });
  expect(await readdir(at('dropped/inner'))).toEqual(['a.txt', 'broken', 'file', 'up']);
  // The target lies within the dropped folder, so it keeps its relative form and leads to the
  // copy.
  expect(await readlink(at('dropped/inner/up'))).toBe('..');
  // This link leads to the project itself, so `here/dropped/inner` is really `dropped/inner`,
  // which lies in the folder being dropped. The paths as written don't show that; only resolving
  // them does.
  await symlink('.', at('here'));
  expect(await core.bridge.files.dropFolder(at('here/dropped/inner'), at('dropped'))).toMatchObject({
    error: expect.stringContaining("can't be copied into itself"),
  });
  // Removes the link alone, so that later tests don't meet the project inside itself.
  await rm(at('here'));
});

test('links follow a renamed folder, however their paths are written', async () => {
  await writeFile(at('api/users/list.pelm'), '');
  // A folded YAML scalar: the value stands on the line after the key.
  const folded = '>-\n    api/users/list.pelm';
  const paths = [
    'api/users/list.pelm',
    "'/api/users/list.pelm'",
    '"api\\\\users\\\\list.pelm"',
    folded,
    'api/other.pelm',
  ];
  // Puts front matter, a Windows line ending and an inline link before the blocks, to show that
  // the rewrite leaves the first two alone and changes the third.
  const start = (folder: string) =>
    `---\nx: 1\n---\n# Title\r\n* {{fileLink|api/${folder}/list.pelm|list.pelm|false}}\n`;
  await writeFile(at('links.pelm'), start('users') + paths.map(link).join('text\n'));
  core.shell.answers.push('Update references');
  const renamed = await core.bridge.files.rename(at('api/users'), 'people');
  expect(renamed).toMatchObject({ success: true, data: { path: at('api/people') } });
  // Four of the five blocks point into the renamed folder, and the inline link makes five.
  // `api/other.pelm` lies beside it and isn't counted.
  expect(core.shell.shownMessages.at(-1)?.detail).toContain('Found 5 reference(s) in 1 file(s)');
  // Each path keeps its quotes and its kind of slash, except the folded one, which comes back on
  // one line in double quotes.
  const changed = [
    'api/people/list.pelm',
    "'/api/people/list.pelm'",
    '"api\\\\people\\\\list.pelm"',
    '"api/people/list.pelm"',
    'api/other.pelm',
  ];
  // Compares the whole file, so any change outside the links would show.
  expect(await read('links.pelm')).toBe(start('people') + changed.map(link).join('text\n'));
});

test('pipes and links that lead nowhere hold nothing up', async () => {
  // Opening a pipe for reading blocks until something writes to it, so a search for references
  // that opened this one would hang.
  execFileSync('mkfifo', [at('pipe.pelm')]);
  await symlink('nowhere', at('broken.pelm'));
  await writeFile(at('from.txt'), '');
  await writeFile(
    at('to it.pelm'),
    link('from.txt').replace('linkedBlock', 'fileLink').replace('originalFile', 'filePath'),
  );
  core.shell.answers.push('Update references');
  // The broken link still occupies its name, although nothing exists where it leads.
  expect(await core.bridge.files.rename(at('from.txt'), 'broken.pelm')).toMatchObject({ success: false });
  expect(await core.bridge.files.rename(at('from.txt'), 'to.txt')).toMatchObject({ success: true });
  expect(await read('to it.pelm')).toContain('filePath: to.txt');
  expect(await core.bridge.files.hash(at('pipe.pelm'))).toEqual({ exists: false });
  // Taken away so that the remaining tests don't come across them.
  for (const name of ['pipe.pelm', 'broken.pelm']) await rm(at(name));
});

test('moves report what is in the way, and replace it only by force', async () => {
  await mkdir(at('target/folder'), { recursive: true });
  await mkdir(at('folder'));
  for (const name of ['one', 'two', 'target/two']) await writeFile(at(name), name);
  await mkdir(at('chosen/too'), { recursive: true });
  // `chosen/too` is inside `chosen` and goes along with it, so only the outer folder is reported
  // as moved.
  expect(await core.bridge.files.move([at('chosen'), at('chosen/too')], at('target'))).toMatchObject({
    moved: [at('chosen')],
  });
  const result = await core.bridge.files.move([at('one'), at('two')], at('target'));
  // A conflict doesn't stop the rest: `one` is moved, while `two` is reported and stays where it
  // was.
  expect(result).toMatchObject({ success: true, moved: [at('one')], conflicts: [{ fileName: 'two' }] });
  // The conflicts have the very form that `moveForce` takes, so they can be handed back unchanged.
  expect(await core.bridge.files.moveForce(result.conflicts)).toMatchObject({ success: true });
  expect(await read('target/two')).toBe('two');

  // The target stays when there is nothing to put in its place.
  const gone = { dragId: at('gone'), targetPath: at('target/two'), fileName: 'two' };
  expect(await core.bridge.files.moveForce([gone])).toMatchObject({ success: false });
  expect(await read('target/two')).toBe('two');
  // Force replaces files only; a folder in the way stays.
  const folder = { dragId: at('folder'), targetPath: at('target/folder'), fileName: 'folder' };
  expect(await core.bridge.files.moveForce([folder])).toMatchObject({
    error: 'Cannot replace folder "folder"',
  });
  // A folder can't be moved into one of its own subfolders.
  expect(await core.bridge.files.move([at('target')], at('target/folder'))).toMatchObject({ success: false });
  // On a file system that ignores case, `TWO` already exists as the very file being renamed, and
  // that must not count as taken.
  expect(await core.bridge.files.rename(at('target/two'), 'TWO')).toMatchObject({ success: true });
  expect(await readdir(at('target'))).toContain('TWO');
});

test('deleting a folder with its own children goes on and reports what stayed', async () => {
  await mkdir(at('trash/inner'), { recursive: true });
  const target = (path: string) => ({ path: at(path), name: path, type: 'folder' as const });
  core.shell.answers.push('Delete');
  // The child stands before its parent, yet only the parent reaches the trash, and the child goes
  // with it. `never` doesn't exist and is the one that fails.
  const targets = [target('trash/inner'), target('trash'), target('never')];
  await expect(core.bridge.files.bulkDelete(targets)).rejects.toThrow('"never" could not be deleted');
  // Checked after the rejection, to show that the failure of one item didn't keep the other from
  // being trashed.
  expect(core.shell.trashed).toEqual([at('trash')]);
});

test('what the tree deletes is told once, and closes its tabs in every panel', async () => {
  await mkdir(at('old/deep'), { recursive: true });
  // `older.pelm` begins with the same letters as the folder `old` but isn't inside it, so a mere
  // comparison of prefixes would wrongly close its tab.
  for (const name of ['old/deep/a.pelm', 'older.pelm']) await writeFile(at(name), '');
  const open = (panel: string, id: string, source: string) =>
    core.bridge.state.addPanelTab(panel, { id, type: 'document', title: id, source, directory: null });
  await open('main', 'inside', at('old/deep/a.pelm'));
  // The same file as in `main`, to show that tabs are closed in more than one panel.
  await open('bottom', 'below', at('old/deep/a.pelm'));
  await open('main', 'beside', at('older.pelm'));
  for (const id of ['inside', 'beside']) await core.bridge.autosave.save(id, 'typed');

  const told: string[] = [];
  const channels = [
    'file:delete-start',
    'directory:delete',
    'file:delete',
    'file:bulk-delete-complete',
    'file:new',
  ];
  for (const channel of channels) {
    // Each event becomes one line of channel, path within the project and count, with absent parts
    // left out, as in `directory:delete old`.
    core.window.page.connection.on(channel, (item?: { path?: string; count?: number }) =>
      told.push([channel, item?.path?.slice(project.length + 1), item?.count].filter(Boolean).join(' ')),
    );
  }
  /** Makes files until the watcher tells of one: it takes a moment to start. */
  const watcherSees = async (name: string) => {
    let count = 0;
    // Every attempt makes another file, because one made before the watcher started might never be
    // reported.
    const make = async () => {
      count += 1;
      await writeFile(at(`${name}${count}`), '');
      return told.some((event) => event.startsWith(`file:new ${name}`));
    };
    await expect.poll(make, { timeout: 10_000, interval: 200 }).toBe(true);
  };
  await watcherSees('before');
  // Forgets the events of the warm-up, so the list below begins with the deletion.
  told.length = 0;
  core.shell.answers.push('Delete');
  await core.bridge.files.deleteItems([{ path: at('old'), name: 'old', type: 'folder' }]);
  // Once the watcher tells of a file made after the deletion, it has had its chance to report the
  // deletion a second time, and a duplicate would be in the list.
  await watcherSees('after');
  expect(told.filter((event) => !event.startsWith('file:new'))).toEqual([
    'file:delete-start',
    'directory:delete old',
    'file:bulk-delete-complete 1',
  ]);
  expect((await core.bridge.state.getPanelTabs('main')).tabs?.map(({ id }) => id)).toEqual(['beside']);
  expect((await core.bridge.state.getPanelTabs('bottom')).tabs).toEqual([]);
  // What was typed into a deleted file goes with it.
  expect(await readdir(join(core.folder, 'user-data/autosave'))).toEqual(['beside.json']);
});

test('linked sources outside the project, and endless ones, are not read', async () => {
  // Lies two levels above the project, which is `build/shop` in the same folder, so `../../secret`
  // leads to it.
  await writeFile(join(core.folder, 'secret'), 'secret');
  await expect(core.bridge.pelmor.getBlockContent(at('../../secret'))).rejects.toThrow('outside the project');
  // Makes the text long through many short paragraphs: 20,001 of them, in 60,003 characters.
  await writeFile(at('long.pelm'), 'a\n\n'.repeat(20_001));
  await expect(core.bridge.pelmor.getBlockContent(at('long.pelm'))).rejects.toThrow('too long');
});
