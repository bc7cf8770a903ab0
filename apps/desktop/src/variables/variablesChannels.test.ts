/*
 * Drives the variables channels through the bridge of one test core, against real files. The tests
 * share that core and depend on their order: the first runs before a project is chosen, the second
 * creates and fills one, and the last deletes it.
 */
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Bridge } from '@pelmor/contract';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
let variables: Bridge['variables'];
beforeAll(async () => {
  core = await startTestCore();
  variables = core.bridge.variables;
});
afterAll(() => core.close());

test('without a project there is nothing to read, and nothing is written', async () => {
  // The answer is true even here, since changeSection returns quietly when the call has no
  // project.
  expect(await variables.set('a', 1)).toBe(true);
  expect(await variables.read()).toEqual({});
  expect(await variables.getActiveEnvKey()).toBe('__global__');
});

test('variables belong to the environment that was active when they were written', async () => {
  const project = join(core.folder, 'project');
  await mkdir(project);
  const { windowManager } = await import('../windows/windowManager');
  await windowManager.setActiveDirectory(windowManager.getActiveWindowId(), project);
  // Awaited from before the write, because the pages are notified before `set` answers.
  const changed = core.next('files:tree:changed');
  await variables.set('shared', 'global');
  await changed;

  await core.bridge.env.setActive('dev');
  // Two simultaneous writes to one section must both survive, and an integer too large for a
  // double must come back exact.
  await Promise.all([variables.set('shared', 'dev'), variables.set('id', 12345678901234567890n)]);
  await variables.mergeVariables({ list: [1] });
  expect(await variables.read()).toEqual({ shared: 'dev', id: 12345678901234567890n, list: [1] });

  expect(await variables.read('dev')).toEqual({ shared: 'dev', id: 12345678901234567890n, list: [1] });
  expect(await variables.read(null)).toEqual({ shared: 'global' });
  // For `get`, null means the active environment, unlike for `read` just above.
  expect(await variables.get('shared', null)).toBe('dev');
  expect(await variables.get('toString')).toBeUndefined();
  // An environment without a section of its own still sees the global values.
  expect(await variables.readMerged('none')).toEqual({ shared: 'global' });

  // Only the dev value goes, which uncovers the global one.
  await variables.deleteKey('shared');
  expect(await variables.get('shared')).toBe('global');
  await variables.writeVariables('{"only": true}');
  expect(await variables.getKeys('dev')).toEqual(['only']);
  expect(await variables.getKeys()).toEqual(['shared', 'only']);
  await expect(variables.writeVariables('[1]')).rejects.toThrow('must be a JSON object');
  await expect(variables.writeVariables('{')).rejects.toThrow();

  const [mine, other] = [{ access_token: 'mine' }, { access_token: 'other' }];
  // Near misses that must stay: a string, another owner's login, a name without the pattern and a
  // different prefix.
  const kept = { o_token_type: 'Bearer', o_token_other: other, login: mine, my_token_mine: mine };
  await variables.writeVariables({ ...kept, o_access_token: 'mine', o_token_mine: mine });
  await variables.deleteKey('o_access_token');
  expect(await variables.read('dev')).toEqual(kept);
  // `o_token_other` is now the only login with this prefix, so it ends although its token differs
  // from the deleted value.
  await variables.set('o_access_token', 'captured since');
  await variables.deleteKey('o_access_token');
  expect(await variables.getKeys('dev')).not.toContain('o_token_other');

  const file = join(project, '.pelmor/.process.env.json');
  const before = await readFile(file, 'utf8');
  // No section `none` exists, so the deletion is cancelled and the file keeps its exact text.
  await variables.deleteKey('a', 'none');
  expect(await readFile(file, 'utf8')).toBe(before);

  // A broken file reads as empty, and the next write starts afresh after keeping a copy, whose
  // path is taken from the log.
  await writeFile(file, '{ broken');
  expect(await variables.read()).toEqual({});
  await variables.mergeVariables({ fresh: 1 });
  expect(await variables.read()).toEqual({ fresh: 1 });
  const logs = await core.bridge.logger.getLogs();
  const { data } = logs.find(({ message }) => message.includes('a copy was kept')) ?? {};
  const { keptCopy } = data as { keptCopy: string };
  expect(await readFile(keptCopy, 'utf8')).toBe('{ broken');
});

test('a project that was deleted does not come back by being read', async () => {
  const project = join(core.folder, 'project');
  await rm(project, { recursive: true });
  expect(await variables.read()).toEqual({});
  // The `.pelmor` folder is made without its parents, so a missing project fails the write; a read
  // ignores that failure.
  await expect(variables.set('a', 1)).rejects.toThrow('no such file');
  expect(await readdir(core.folder)).not.toContain('project');
});
