import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  chmod,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  readlink,
  rm,
  stat,
  symlink,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { queueForFile } from './fileQueue';
import { isTemporaryFileName, removeAbandoned, writeFileAtomic, writeFilesAtomic } from './writeFileAtomic';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'pelmor-files-'));
});
afterEach(() => rm(folder, { recursive: true, force: true }));

test('keeps the mode, writes through links and leaves nothing behind', async () => {
  await mkdir(join(folder, 'real'));
  await writeFile(join(folder, 'real/script'), 'old');
  await chmod(join(folder, 'real/script'), 0o750);
  await symlink('real/script', join(folder, 'link'));
  await symlink('real/later', join(folder, 'dangling'));

  await writeFileAtomic(join(folder, 'link'), 'new');
  await writeFileAtomic(join(folder, 'dangling'), new Uint8Array([0, 255]));

  expect(await readlink(join(folder, 'link'))).toBe('real/script');
  expect(await readFile(join(folder, 'real/script'), 'utf8')).toBe('new');
  expect((await stat(join(folder, 'real/script'))).mode & 0o777).toBe(0o750);
  expect([...(await readFile(join(folder, 'real/later')))]).toEqual([0, 255]);
  expect(await readdir(join(folder, 'real'))).toEqual(['later', 'script']);
});

test('a group of files is replaced as a whole or not at all', async () => {
  await writeFile(join(folder, 'a'), 'old');
  const write = writeFilesAtomic([
    { path: join(folder, 'a'), data: 'new' },
    { path: join(folder, 'missing/b'), data: 'new' },
  ]);
  await expect(write).rejects.toThrow(
    `${join(folder, 'missing/b')} could not be written. Its folder does not exist any more.`,
  );
  expect(await readFile(join(folder, 'a'), 'utf8')).toBe('old');
  expect(await readdir(folder)).toEqual(['a']);
});

test('writes land in the order of the calls, and queued changes see each other', async () => {
  const path = join(folder, 'count');
  await writeFile(path, '0');
  await symlink('count', join(folder, 'alias'));
  const add = (name: string) =>
    queueForFile(join(folder, name), async () => {
      const count = Number(await readFile(path, 'utf8'));
      await writeFileAtomic(path, String(count + 1));
    });
  const failing = queueForFile(path, () => Promise.reject(new Error('refused')));
  await Promise.all([
    expect(failing).rejects.toThrow('refused'),
    ...Array.from({ length: 20 }, (_, index) => add(index % 2 ? 'alias' : 'count')),
  ]);
  expect(await readFile(path, 'utf8')).toBe('20');

  await Promise.all([writeFileAtomic(path, 'x'.repeat(3_000_000)), writeFileAtomic(path, 'last')]);
  expect(await readFile(path, 'utf8')).toBe('last');
});

test('a kill at any moment leaves the old or the new content, whole', { timeout: 60_000 }, async () => {
  const path = join(folder, 'document');
  await writeFile(path, 'a'.repeat(500_000));
  const module = new URL('./writeFileAtomic.ts', import.meta.url).href;
  const script = `
    const { writeFileAtomic } = await import(${JSON.stringify(module)});
    process.stdout.write('ready');
    for (let turn = 0; ; turn++) await writeFileAtomic(${JSON.stringify(path)}, 'ab'[turn % 2].repeat(500_000));`;
  for (const delay of [0, 7, 23]) {
    const writer = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script]);
    await once(writer.stdout, 'data');
    await new Promise((resolve) => setTimeout(resolve, delay));
    writer.kill('SIGKILL');
    await once(writer, 'exit');
    expect(await readFile(path, 'utf8')).toMatch(/^(a{500000}|b{500000})$/);
  }
  expect((await readdir(folder)).filter((name) => !isTemporaryFileName(name))).toEqual(['document']);
});

test('what a killed writer left behind goes once nobody can still be writing it', async () => {
  const names = [crypto.randomUUID(), crypto.randomUUID()].map((id) => `.pelmor-${id}.tmp`);
  for (const name of [...names, 'mine.tmp']) await writeFile(join(folder, name), 'half');
  const anHourAgo = Date.now() / 1000 - 3600;
  for (const name of [names[0] ?? '', 'mine.tmp']) await utimes(join(folder, name), anHourAgo, anHourAgo);
  await removeAbandoned(folder);
  expect((await readdir(folder)).sort()).toEqual([names[1], 'mine.tmp']);
});
