/*
 * Looks up both interpreters on a PATH of temporary folders, then changes the files and the PATH
 * to see which results outlast the change. The order of the steps matters, since the finder keeps
 * its results in module variables.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join, relative } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findNodeExecutable, findPythonExecutable } from './findInterpreter';

test('an interpreter is the first program on the PATH; only a success is remembered', async () => {
  const root = await mkdtemp(join(tmpdir(), 'pelmor-interpreters-'));
  onTestFinished(() => rm(root, { recursive: true }));
  onTestFinished(() => void vi.unstubAllEnvs());
  // The first is passed over because its PATH entry is relative, the second because 0o644 has no
  // execute bit.
  for (const [folder, mode] of Object.entries({ relative: 0o755, text: 0o644, tools: 0o755 })) {
    await mkdir(join(root, folder));
    await writeFile(join(root, folder, 'node'), '', { mode });
  }
  const folders = [relative('.', join(root, 'relative')), join(root, 'text'), join(root, 'tools')];
  vi.stubEnv('PATH', folders.join(delimiter));
  expect(await findNodeExecutable()).toBe(join(root, 'tools/node'));
  expect(await findPythonExecutable()).toBeUndefined();

  await writeFile(join(root, 'tools/python'), '', { mode: 0o755 });
  expect(await findPythonExecutable()).toBe(join(root, 'tools/python'));
  vi.stubEnv('PATH', '');
  expect(await findNodeExecutable()).toBe(join(root, 'tools/node'));
});
