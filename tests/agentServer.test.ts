import { once } from 'node:events';
import { symlink } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { setTimeout } from 'node:timers/promises';
import type { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { headerValues, recordingServer } from '@pelmor/engine/node/testing/recordingServer';
import { temporaryProject } from '@pelmor/engine/node/testing/temporaryProject';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ReleaseServer } from '../apps/desktop/src/testing/ReleaseServer';
import { pelmor, startAgentSession } from './agentSession';
import { block, request, separator, table } from './requestDocuments';

async function serve(files: Record<string, string>, env: Record<string, string> = {}) {
  const [project, home] = [await temporaryProject(files), await temporaryProject()];
  expect((await pelmor(project.root, home.root, 'agent')).code).toBe(0);
  return { project, home, ...(await startAgentSession(project.root, { ...env, HOME: home.root })) };
}

test('an agent chooses an environment, logs in, uses the token and records results without credentials', async () => {
  const server = await recordingServer((sent, response) => {
    response.setHeader('Content-Type', 'application/json').setHeader('Set-Cookie', 'sid=secret-cookie');
    const echo = `${headerValues(sent, 'Authorization')}`;
    // A plugin may have sent what no block names.
    const signature = 'secret-pr0cess';
    response.end(
      JSON.stringify(
        sent.target === '/login'
          ? { token: 'secret-token', refresh_token: 'secret-n3xt' }
          : { echo, signature },
      ),
    );
  });
  const written = [
    '# Shop  \n\n',
    separator('Log in'),
    request('POST', '{{baseUrl}}/login'),
    block('json_body', { body: '{"word": "{{customer}}"}' }),
    table('runtime-variables', { token: '{{$res.body.token}}' }),
    separator('Me'),
    request('GET', '{{baseUrl}}/{{a}}/{{b}}/{{c}}'),
    table('headers-table', { Authorization: 'Bearer {{process.token}}' }),
  ].join('');
  const files = {
    '.pelmor/env-public.yaml': `dev:\n  variables: {a: env, b: env, c: env}\n  children:\n    eu:\n      variables: {baseUrl: "http://${server.host}"}`,
    '.pelmor/env-private.yaml': 'dev:\n  variables: {customer: secret-w0rd7x}',
    'local.env': 'b=file\nc=file',
    'api/shop.pelm': written,
    '..keys.pelm':
      request('GET', 'http://a.test/?api_key=secret') + table('headers-table', { 'X-Api-Key': 'secret' }),
  };
  const { project, client, call, ask } = await serve(files, { SIGNING_KEY: 'secret-pr0cess' });
  const filePath = 'api/shop.pelm';

  expect((await client.listTools()).tools).toHaveLength(9);
  expect(await ask('list_pelm_files')).toEqual(['..keys.pelm', filePath]);
  expect(await ask('list_requests', { filePath: '..keys.pelm' })).toMatchObject([
    { url: 'http://a.test/?api_key=••••••', headers: { 'X-Api-Key': '••••••' } },
  ]);
  expect(await ask('list_environments')).toMatchObject([
    { name: 'default', environments: ['dev', 'dev.eu'] },
  ]);
  const choice = { profile: 'default', environment: 'dev.eu' };
  expect(await ask('select_environment', choice)).toEqual({
    ...choice,
    variableKeys: ['a', 'b', 'c', 'customer', 'baseUrl'],
    variableCount: 5,
  });

  const sections = await ask('list_requests', { filePath });
  expect(sections).toMatchObject([{ sectionLabel: 'Log in', method: 'POST' }, { sectionLabel: 'Me' }]);
  for (const { sectionLabel, requestUid } of sections) {
    const run = { filePath, sectionLabel, envFile: 'local.env', envVars: { c: 'call' } };
    const [{ result }] = (await ask('run_request', run)).results;
    expect(result).toMatchObject({
      success: true,
      status: 200,
      body: expect.stringContaining('secret-token'),
    });
    expect(JSON.stringify({ ...result, body: '' })).not.toContain('secret');
    const record = { filePath, requestUid, result };
    await Promise.all([call('write_result', record), call('write_result', record)]);
    expect(await ask('write_result', record)).toEqual({ written: true, filePath, requestUid });
  }
  expect(server.requests.map(({ target }) => target)).toEqual(['/login', '/env/file/call']);
  const records = /\n\n## Response recorded\n\n```pelm\n.*?\n```/gs;
  const recorded = await project.read(filePath);
  expect(recorded.match(records)).toHaveLength(2);
  expect(recorded.replace(records, '')).toBe(written);
  expect(recorded).not.toContain('secret');
  expect((await call('run_request', { filePath, envFile: 'local.env' })).isError).toBe(false);
});

test('what an environment captures stays with it, also when its login answers after the next choice', async () => {
  const held: ServerResponse[] = [];
  const server = await recordingServer((sent, response) => {
    response.setHeader('Content-Type', 'application/json');
    if (sent.target === '/prod/login' && held.length === 0) held.push(response);
    else response.end(JSON.stringify({ token: sent.target.split('/')[1] }));
  });
  const { call, ask } = await serve({
    '.pelmor/env-public.yaml': ['prod', 'staging']
      .map((name) => `${name}: {variables: {baseUrl: "http://${server.host}/${name}"}}`)
      .join('\n'),
    'test.env': `baseUrl=http://${server.host}/test`,
    'login.pelm':
      request('POST', '{{baseUrl}}/login') + table('runtime-variables', { token: '{{$res.body.token}}' }),
    'me.pelm': request('GET', '{{baseUrl}}/me?{{process.token}}'),
  });
  const select = (environment: string) => ask('select_environment', { profile: 'default', environment });
  const run = (filePath: string, options = {}) => call('run_request', { filePath, ...options });

  await select('prod');
  const late = run('login.pelm');
  await vi.waitFor(() => expect(held).toHaveLength(1), 10_000);
  await select('staging');
  held[0]?.end('{"token":"prod"}');
  await late;
  const isMissing = 'unresolved runtime variable(s): `process.token`';
  expect((await run('me.pelm')).text).toContain(isMissing);
  await run('login.pelm');
  await run('me.pelm');
  // An agent calls both at once.
  await Promise.all([select('prod'), run('me.pelm')]);
  expect((await run('me.pelm', { envFile: 'test.env' })).text).toContain(isMissing);
  expect(server.requests.map(({ target }) => target)).toEqual([
    '/prod/login',
    '/staging/login',
    '/staging/me?staging',
    '/prod/me?prod',
  ]);
});

test('what goes wrong is a tool error, a cancelled call ends its request, and the server goes on', async () => {
  const held: ServerResponse[] = [];
  const server = await recordingServer((_, response) => held.push(response));
  const { project, home, call, ask } = await serve({
    'a.pelm': [
      separator('Dead'),
      request('GET', 'http://127.0.0.1:9/'),
      separator('Slow'),
      request('GET', `http://${server.host}/`),
    ].join(''),
    'notes.pelm': table('headers-table', { a: 'b' }),
  });
  // A session outlives the mending of what its plugins couldn't be loaded for.
  await home.write('.pelmor/plugins.json', '{');
  const damaged = expect.stringContaining(home.path('.pelmor/plugins.json'));
  expect(await call('list_requests', { filePath: 'a.pelm' })).toEqual({ isError: true, text: damaged });
  await home.write('.pelmor/plugins.json', '{}');
  await home.write('other.pelm', request('GET', `http://${server.host}/`));
  await symlink(home.root, project.path('out'));
  const outside = 'resolves outside the project root';
  const result = { success: true, durationMs: 1 };
  const cases: [string, Record<string, unknown>, string][] = [
    ['list_requests', { filePath: '../a.pelm' }, `"../a.pelm" ${outside} (${project.root})`],
    ['run_request', { filePath: 'out/other.pelm' }, outside],
    ['run_request', { filePath: 'a.pelm', envFile: home.path('other.pelm') }, outside],
    ['write_result', { filePath: 'out/other.pelm', requestUid: 'a', result }, outside],
    ['list_requests', { filePath: 'missing.pelm' }, 'no such file'],
    ['run_request', { filePath: 'notes.pelm' }, 'No requests found'],
    ['run_request', { filePath: 'a.pelm', sectionLabel: 'Other' }, 'No section labelled'],
    ['run_request', { filePath: 'a.pelm', sectionLabel: 'Dead' }, 'ECONNREFUSED'],
    ['write_result', { filePath: 'a.pelm', requestUid: 'a', result }, 'No block with uid "a"'],
    [
      'write_result',
      { filePath: 'a.pelm', requestUid: 'a', result: { ...result, body: {} } },
      'Expected string',
    ],
    ['select_environment', { profile: 'other' }, 'Unknown profile "other"'],
  ];
  for (const [name, input, message] of cases)
    expect(await call(name, input), message).toEqual({
      isError: true,
      text: expect.stringContaining(message),
    });

  const cancel = new AbortController();
  const slow = call('run_request', { filePath: 'a.pelm', sectionLabel: 'Slow' }, cancel.signal).catch(
    () => {},
  );
  await vi.waitFor(() => expect(held).toHaveLength(1), 10_000);
  const closed = held.map((response) => once(response, 'close'));
  cancel.abort();
  await Promise.all([slow, ...closed]);
  expect(await ask('list_pelm_files')).toEqual(['a.pelm', 'notes.pelm']);
});

test('a server that is told to end leaves no script running', async () => {
  const script = `for (let beat = 1; ; beat++) require('node:fs').writeFileSync('beat', String(beat))`;
  const { project, client, call } = await serve({
    'a.pelm': request('GET', 'http://127.0.0.1:9/') + block('pre_request_block', { body: script }),
  });
  const ended = new Promise((resolve) => {
    client.onclose = () => resolve(undefined);
  });
  const running = call('run_request', { filePath: 'a.pelm' }).catch(() => {});
  await vi.waitFor(() => project.read('beat'), 10_000);
  process.kill((client.transport as StdioClientTransport).pid ?? 0, 'SIGTERM');
  await Promise.all([running, ended]);
  const last = await project.read('beat');
  await setTimeout(100);
  expect(await project.read('beat')).toBe(last);
});

test.each(['export default', 'module.exports ='])(
  'an update of a plugin (%s) waits for requests, and runs its new code',
  async (exported) => {
    const releases = await ReleaseServer.start();
    onTestFinished(() => releases.close());
    for (const version of ['1.0.0', '2.0.0']) {
      const runner = `console.log('loading'); ${exported} (context) => ({ onload() {
      context.pipeline.registerHook('post-processing', ({ responseState }) => {
        process.stdout.write('chatter\\n');
        responseState.statusText = '${version}';
      });
    } });`;
      releases.publish({ id: 'acme', version }, { 'runner.js': runner });
    }
    const held: ServerResponse[] = [];
    const server = await recordingServer((_, response) =>
      held.push(response) > 1 ? response.end() : undefined,
    );
    const { ask, errors, printed } = await serve(
      { 'a.pelm': request('GET', `http://${server.host}/`) },
      releases.environment,
    );
    const run = async () => (await ask('run_request', { filePath: 'a.pelm' })).results[0].result.statusText;

    expect(await ask('install_plugin', { name: 'other' })).toEqual({
      installed: false,
      error: 'Unknown plugin "other" — not in the plugin registry.',
    });
    expect(await ask('install_plugin', { name: 'acme', version: '1.0.0' })).toEqual({
      installed: true,
      name: 'acme',
      active: true,
    });
    const { plugins } = await ask('list_plugins');
    expect(plugins.at(0)).toMatchObject({
      type: 'core',
      enabled: true,
      runnerPresent: true,
      updateAvailable: false,
    });
    expect(plugins.at(-1)).toMatchObject({ id: 'acme', installedVersion: '1.0.0', updateAvailable: true });

    const running = run();
    await vi.waitFor(() => expect(held).toHaveLength(1), 10_000);
    const updating = ask('update_plugin');
    // Only an update that doesn't wait can win this race.
    await Promise.race([updating, setTimeout(500)]);
    held[0]?.end();
    expect(await running).toBe('1.0.0');
    expect(await updating).toMatchObject({
      updated: [{ id: 'acme', from: '1.0.0', to: '2.0.0' }],
      failed: [],
    });
    expect(await run()).toBe('2.0.0');
    expect(await ask('update_plugin')).toEqual({
      updated: [],
      note: 'Every installed plugin is already up to date.',
    });
    expect(errors).toEqual([]);
    expect(printed.join('')).toMatch(/loading.*chatter/s);
  },
);

test('pelmor agent registers the chosen hosts, and says "Removed" only of what was there', async () => {
  const [project, home] = [await temporaryProject(), await temporaryProject()];
  const agent = (...options: string[]) => pelmor(project.root, home.root, 'agent', ...options);
  expect((await agent('--codex')).stdout).toContain(`  ✓  Codex  —  registered for ${project.root}`);
  expect(await project.list()).toEqual([]);
  expect(await home.list()).toEqual(['.codex/config.toml', '.codex/skills/pelmor-mcp/SKILL.md']);
  const variables = '\n[mcp_servers.pelmor-mcp.env]\nA = "1"\n';
  await home.write('.codex/config.toml', (await home.read('.codex/config.toml')) + variables);
  expect((await agent('--remove')).stdout).toMatch(
    /^ {2}– {2}No Claude Code integration to remove\n {2}✓ {2}Removed Codex integration\n.*keeps your own \[mcp_servers\.pelmor-mcp\.env]\./,
  );
  expect(await home.list()).toEqual(['.codex/config.toml']);

  await project.write('.mcp.json', '{"mcpServers": {');
  for (const options of [[], ['--remove']])
    expect(await agent(...options)).toMatchObject({
      code: 2,
      stderr: expect.stringContaining(project.path('.mcp.json')),
    });
  expect(await project.read('.mcp.json')).toBe('{"mcpServers": {');
});
