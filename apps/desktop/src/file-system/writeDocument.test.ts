/*
 * Runs saves against a test core with a real project folder on disk, to check that they neither
 * bring back an old name nor replace text they didn't start from. The tests call core.bridge,
 * mostly with the hash of the text they take to be on disk, and then read the folder itself. All
 * share one core and one project, so each test keeps to file names of its own.
 */
import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isTemporaryFileName } from '@pelmor/engine/node';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
let project: string;
const at = (name: string) => join(project, name);
const read = (name: string) => readFile(at(name), 'utf8');
const hash = (text: string) => createHash('sha256').update(text).digest('hex');

beforeAll(async () => {
  core = await startTestCore();
  project = join(core.folder, 'shop');
  await mkdir(project);
  await core.bridge.state.setActiveProject(project);
});
afterAll(() => core.close());

test('a save follows a file that is renamed before it ends', async () => {
  await writeFile(at('slow.txt'), 'old');
  await core.bridge.files.appendChunk(at('slow.txt'), 'ty', true, false, hash('old'));
  // The rename falls between the two pieces: the second still names slow.txt, yet the joined text
  // has to land in renamed.txt.
  await core.bridge.state.renameFile(at('slow.txt'), 'renamed.txt');
  await core.bridge.files.appendChunk(at('slow.txt'), 'ped', false, true, hash('old'));
  expect(await read('renamed.txt')).toBe('typed');
  expect(await readdir(project)).not.toContain('slow.txt');
});

test('a save that begins during a move waits for its end', async () => {
  const { moveBetweenWrites } = await import('../disk/moveBetweenWrites');
  const [oldPath, newPath] = [at('before.txt'), at('after.txt')];
  await writeFile(oldPath, 'old');
  let saving: Promise<unknown> | undefined;
  await moveBetweenWrites({ oldPath, newPath }, async () => {
    await rename(oldPath, newPath);
    saving = core.bridge.files.write(oldPath, 'typed', undefined, hash('old'));
    // The save may be waiting for this very move, so awaiting it alone here would never end. The
    // 200 ms give a save that doesn't wait the time to bring before.txt back, which the checks
    // below would find.
    await Promise.race([saving, wait(200)]);
  });
  await saving;
  expect(await read('after.txt')).toBe('typed');
  expect(await readdir(project)).not.toContain('before.txt');
});

test('a file that is saved all the time is renamed without leaving its old name behind', async () => {
  let path = at('turn0.txt');
  let text = '';
  await writeFile(path, text);
  let isSaving = true;
  const saving = (async () => {
    while (isSaving) {
      // Each save passes the hash of the text before it, and text moves on only after a success. A
      // refused save rejects the whole loop and so fails the test where saving is awaited.
      const longer = `${text}x`;
      await core.bridge.files.write(path, longer, undefined, hash(text));
      text = longer;
    }
  })();
  for (let turn = 1; turn <= 10; turn += 1) {
    const renamed = await core.bridge.state.renameFile(path, `turn${turn}.txt`);
    expect(renamed).toMatchObject({ success: true });
    path = at(`turn${turn}.txt`);
  }
  // Ends the loop after the save under way; only when that is done are the text and the folder
  // final.
  isSaving = false;
  await saving;
  expect((await readdir(project)).filter((name) => name.startsWith('turn'))).toEqual(['turn10.txt']);
  expect(await read('turn10.txt')).toBe(text);
}, 20_000);

test('a file that another program has changed is not written over', async () => {
  await writeFile(at('pulled.yaml'), 'from git');
  const { write, appendChunk } = core.bridge.files;
  const refused = {
    code: 'FILE_CHANGED',
    message: expect.stringContaining('pulled.yaml has changed on disk'),
  };
  // The file holds 'from git', so the hash of 'old' doesn't match, whether the text comes whole or
  // as a piece.
  await expect(write(at('pulled.yaml'), 'typed', 'tab', hash('old'))).rejects.toMatchObject(refused);
  await expect(appendChunk(at('pulled.yaml'), 'typed', true, true, hash('old'))).rejects.toMatchObject(
    refused,
  );
  expect(await read('pulled.yaml')).toBe('from git');
  await write(at('pulled.yaml'), 'typed', 'tab', hash('from git'));
  expect(await read('pulled.yaml')).toBe('typed');
  // Nor does a long text replace what comes while it is on its way to the disk.
  await writeFile(at('next.yaml'), 'pulled again');
  // 30 million characters keep the write busy long enough for the swap below to come before the
  // replacement.
  const saving = write(at('pulled.yaml'), 'x'.repeat(30_000_000), 'tab', hash('typed'));
  // Attached before the polling starts: a rejection that nobody handles yet would fail the run.
  const isRefused = expect(saving).rejects.toMatchObject(refused);
  // Polls until a temporary file shows that the write has begun.
  while (!(await readdir(project)).some(isTemporaryFileName));
  await rename(at('next.yaml'), at('pulled.yaml'));
  await isRefused;
  expect(await read('pulled.yaml')).toBe('pulled again');
  // A file that is gone holds nothing that could be lost.
  await write(at('deleted.yaml'), 'typed', 'tab', hash('old'));
  expect(await read('deleted.yaml')).toBe('typed');
});

test('a save brings back a missing folder, but only inside the project', async () => {
  await core.bridge.files.write(at('docs/deep/notes.md'), 'typed', undefined, hash('old'));
  expect(await read('docs/deep/notes.md')).toBe('typed');
  await expect(core.bridge.files.write(at('../out/notes.md'), 'typed')).rejects.toThrow(
    'Its folder does not exist',
  );
});

test('a new document of a project that no longer shows keeps the file that it is saved in', async () => {
  const { state, files } = core.bridge;
  await state.addPanelTab('main', { id: 'idea', type: 'document', title: 'untitled.pelm', source: null });
  // Another project shows from here on, while the tab stays with the first one.
  await state.setActiveProject(core.folder);
  // The answer for the save dialog, which is needed because the path below is null.
  core.shell.chosenPaths.push([at('idea.pelm')]);
  await files.write(null, 'typed', 'idea');
  await state.setActiveProject(project);
  expect((await state.getPanelTabs('main')).tabs).toMatchObject([
    { id: 'idea', title: 'idea.pelm', source: at('idea.pelm') },
  ]);
});
