/*
 * Runs real scripts through the bridge of a started core and checks which variables go in and come
 * back. The tests share one core and one project, so the stored variables and the active
 * environment carry over from one to the next. The last test replaces the storage folder of the
 * project and has to stay last.
 */
import { mkdir, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { recordingServer } from '@pelmor/engine/node/testing/recordingServer';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';

// Leaves room for starting interpreters, on top of the nine seconds that the poll below may take.
vi.setConfig({ testTimeout: 60_000 });

let core: TestCore;
let project: string;
beforeAll(async () => {
  core = await startTestCore();
  project = join(await realpath(core.folder), 'project');
  await mkdir(project);
  const { windowManager } = await import('../windows/windowManager');
  // A script that runs alone takes its scope from the window, so the window has to show the
  // project first.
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
  // `given` is stored here and also passed with the run, to show which of the two wins.
  await variables.mergeVariables({ global: 'g', given: 'stored' });
  await env.setActive('dev');
  await variables.set('captured', 'old');

  // Not awaited: the script loops until "go" exists, which leaves time to change things while it
  // runs.
  const running = script.executeNode({ nodeHostWrapper, variables: { given: 'given' } });
  // The script writes "begun" after reading its input, so the changes below come too late for it
  // to see.
  await expect.poll(() => files.listDir(project), { timeout: 9000 }).toContain('begun');
  await variables.set('captured', 'new');
  await env.setActive('production');
  await writeFile(join(project, 'go'), '');

  expect((await running).logs).toEqual([{ global: 'g', given: 'given', captured: 'old' }]);
  // The script saw `old`, yet `new` stays, because it handed back only `made`. That value lands in
  // `dev`, where the run began, although `production` is active by now.
  expect(await variables.read('dev')).toEqual({ captured: 'new', made: 1 });
  expect(await variables.read('production')).toEqual({});
});

test('a script is told the text that will be sent, with the values of plugins', async () => {
  const server = await recordingServer();
  const { variableProviders } = await import('../environment/variableProviders');
  // The value holds quotes and a placeholder of its own, to show that it is escaped inside the
  // JSON body but not filled a second time.
  variableProviders.register('one', 'vault', (key) => `${key} "{{made}}"`);
  onTestFinished(() => variableProviders.unregisterExtension('one'));
  const { request, script } = core.bridge;
  const scriptVariables = { made: '"1"', type: 'application/json' };
  const state = {
    method: 'POST',
    url: `http://${server.host}/`,
    headers: [{ key: 'Content-Type', value: '{{type}}' }],
    body: '{"a": "{{vault.a}} {{made}} {{process.made}}"}',
  };
  // Asks for the filled text over file descriptor 3 and blocks until the answer comes. `readSync`
  // returns the number of bytes read, which cuts the unused rest off the buffer.
  const asking = `const fs = require('node:fs');
    const { request } = JSON.parse(fs.readFileSync(0, 'utf8'));
    fs.writeSync(3, JSON.stringify({ text: 'id="{{made}}" ' + request.body, variables: ${JSON.stringify(scriptVariables)} }) + '\\n');
    const answer = Buffer.alloc(1000);
    const { text } = JSON.parse(answer.subarray(0, fs.readSync(3, answer)));
    console.log(JSON.stringify({ success: true, logs: [text] }));`;
  const scope = { projectFolder: project, activeEnv: null, activeProfile: null };
  const { logs } = await script.executeNode({
    nodeHostWrapper: asking,
    variables: {},
    request: state,
    partOfSend: { scope },
  });
  await request.saveVariables(scriptVariables, scope);
  await request.sendSecure({ ...state, metadata: { scriptVariables } });
  // In front of the body `made` stands as it is, so its quotes double up; inside the body it is
  // escaped, just as the server received it.
  expect(logs).toEqual([`id=""1"" ${server.requests[0]?.body}`]);
  expect(String(server.requests[0]?.body)).toBe('{"a": "a \\"{{made}}\\" \\"1\\" \\"1\\""}');
});

test('a result stands, with a warning, when its variables cannot be stored', async () => {
  // The storage folder now links to the folder above the project, so the save fails after the
  // script has succeeded.
  await rm(join(project, '.pelmor'), { recursive: true });
  await symlink(core.folder, join(project, '.pelmor'));
  const pythonWrapper = `print('{"success": true, "logs": [], "modifiedVariables": {"a": 1}}')`;
  expect(await core.bridge.script.executePython({ pythonWrapper, variables: {} })).toMatchObject({
    success: true,
    warning: expect.stringContaining('were not saved'),
  });
});
