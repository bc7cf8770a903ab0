import { mkdir, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';

vi.setConfig({ testTimeout: 60_000 });

let core: TestCore;
let project: string;
beforeAll(async () => {
  core = await startTestCore();
  project = join(await realpath(core.folder), 'project');
  await mkdir(project);
  const { windowManager } = await import('../windows/windowManager');
  await windowManager.setActiveDirectory(windowManager.getActiveWindowId(), project);
});
afterAll(() => core.close());

/** Waits for the file "go" in its folder. */
const nodeHostWrapper = `const fs = require('node:fs');
  const { variables } = JSON.parse(fs.readFileSync(0, 'utf8'));
  fs.writeFileSync('begun', '');
  while (!fs.existsSync('go'));
  console.log(JSON.stringify({ success: true, logs: [variables], modifiedVariables: { made: 1 } }));`;

test('a script gets the stored variables, and only its own changes go back, where it began', async () => {
  const { variables, env, script, files } = core.bridge;
  await variables.mergeVariables({ global: 'g', given: 'stored' });
  await env.setActive('dev');
  await variables.set('captured', 'old');

  const running = script.executeNode({ nodeHostWrapper, variables: { given: 'given' } });
  await expect.poll(() => files.listDir(project), { timeout: 9000 }).toContain('begun');
  await variables.set('captured', 'new');
  await env.setActive('production');
  await writeFile(join(project, 'go'), '');

  expect((await running).logs).toEqual([{ global: 'g', given: 'given', captured: 'old' }]);
  expect(await variables.read('dev')).toEqual({ captured: 'new', made: 1 });
  expect(await variables.read('production')).toEqual({});
});

test('a result stands, with a warning, when its variables cannot be stored', async () => {
  await rm(join(project, '.pelmor'), { recursive: true });
  await symlink(core.folder, join(project, '.pelmor'));
  const pythonWrapper = `print('{"success": true, "logs": [], "modifiedVariables": {"a": 1}}')`;
  expect(await core.bridge.script.executePython({ pythonWrapper, variables: {} })).toMatchObject({
    success: true,
    warning: expect.stringContaining('were not saved'),
  });
});
