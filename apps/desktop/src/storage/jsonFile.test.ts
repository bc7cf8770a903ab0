import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { changeJson } from './jsonFile';

test('a damaged file that cannot be set aside is not written over', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-json-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  // With the ending of a file that is set aside, this name would be too long.
  const path = join(folder, 'a'.repeat(250));
  await writeFile(path, '{"mine":');
  await expect(changeJson(path, () => ({}))).rejects.toThrow("isn't written over");
  expect(await readFile(path, 'utf8')).toBe('{"mine":');
});
