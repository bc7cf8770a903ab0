import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { recordingServer } from '@pelmor/engine/node/testing/recordingServer';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;

beforeAll(async () => {
  core = await startTestCore();
  const project = join(core.folder, 'project');
  await mkdir(join(project, '.pelmor'), { recursive: true });
  await writeFile(join(project, '.env'), 'API_KEY=secret\nname=Ada\n');
  await writeFile(
    join(project, '.pelmor/.process.env.json'),
    JSON.stringify({ __global__: { answer: '{{API_KEY}}' } }),
  );
  await writeFile(join(project, 'body.txt'), 'from the project');
  await writeFile(join(project, 'a.pelm'), '');
  const { windowManager } = await import('../windows/windowManager');
  await windowManager.setActiveDirectory(windowManager.getActiveWindowId(), project);
});
afterAll(() => core.close());

test('a request gets the variables and files of its window, and never expands an answer', async () => {
  const server = await recordingServer((_request, response) =>
    response.writeHead(302, { location: '/' }).end('ok'),
  );
  const { env, request } = core.bridge;
  const documentPath = join(core.folder, 'project/a.pelm');
  // The page fills some texts itself before it sends them, so this one passes twice.
  const filled = await env.replaceVariables('{{process.answer}} {{name}}', documentPath);
  const reply = await request.sendSecure({
    method: 'POST',
    url: `http://${server.host}/{{name}}`,
    headers: [{ key: 'X-Twice', value: filled }],
    binary: 'body.txt',
    metadata: { requestFilePath: documentPath, follow_redirects: false },
  });
  expect(reply.error).toBeUndefined();
  expect(reply).toMatchObject({ status: 302, protocol: 'rest', requestMeta: { httpVersion: 'HTTP/1.1' } });
  expect(Buffer.from(reply.body ?? []).toString()).toBe('ok');
  const [sent] = server.requests;
  expect([sent?.target, sent?.body.toString()]).toEqual(['/Ada', 'from the project']);
  expect(sent?.headers).toContainEqual(['X-Twice', '{{API_KEY}} Ada']);
});

test('whatever stops a request is told in the reply', async () => {
  const { request } = core.bridge;
  expect(await request.sendSecure({ url: 'http://127.0.0.1:9' }, { aborted: true })).toMatchObject({
    statusText: 'aborted',
    error: 'Request aborted',
  });
  expect(await request.sendSecure({ url: '127.0.0.1:9/{{no}}', protocolType: 'graphql' })).toMatchObject({
    statusText: 'graphql-error',
    error: expect.stringMatching(/^Cannot send request: unresolved.*`no`. No environment is chosen/),
  });
  const refused = await request.sendSecure({ url: 'http://127.0.0.1:9' });
  expect(refused).toMatchObject({ status: 0, error: expect.stringContaining('ECONNREFUSED') });
  expect(refused.statusText).toBe(refused.error);
  expect(await request.sendSecure({ url: 'ws://{{nowhere}}', protocolType: 'ws' })).toMatchObject({
    wsId: null,
    error: expect.stringContaining('nowhere'),
  });
});

test.each([
  ['before the answer', false],
  ['inside an endless body', true],
])('cancelling %s closes the connection', async (_, answers) => {
  const { request } = core.bridge;
  const { scope } = await request.readVariables();
  let isClosed = false;
  const server = await recordingServer((_request, response) => {
    response.on('close', () => {
      isClosed = true;
    });
    if (answers) response.write('first', () => setImmediate(() => request.cancel('run')));
    else request.cancel('run');
  });
  const reply = await request.sendSecure({ url: `http://${server.host}` }, undefined, { id: 'run', scope });
  expect(reply.status).toBe(0);
  await expect.poll(() => isClosed).toBe(true);
});

test('a run keeps its environment, and gets a large body apart from the reply', async () => {
  const { env, request, variables } = core.bridge;
  await writeFile(
    join(core.folder, 'project/.pelmor/env-public.yaml'),
    'one:\n  variables:\n    v: first\ntwo:\n  variables:\n    v: second\n',
  );
  await env.setActive('one');
  const { scope } = await request.readVariables();
  await env.setActive('two');
  const body = Buffer.alloc(2_000_000, 'x');
  const server = await recordingServer((_request, response) => response.end(body));
  const reply = await request.sendSecure({ url: `http://${server.host}/{{v}}` }, undefined, {
    id: 'a',
    scope,
  });
  expect(server.requests[0]?.target).toBe('/first');
  expect(reply.body).toBeNull();
  expect(body.equals(Buffer.from(await (await fetch(reply.largeBody?.address ?? '')).arrayBuffer()))).toBe(
    true,
  );
  await request.saveVariables({ token: 't' }, scope);
  expect([await variables.read('one'), await variables.read('two')]).toEqual([{ token: 't' }, {}]);
  const misnamed = await request.sendSecure({ url: 'http://h/{{token}}' }, undefined, { id: 'b', scope });
  expect(misnamed.error).toContain('Write the captured value as `{{process.token}}`');
});

test('a refusal names the environments that have the missing variables', async () => {
  const { env, request } = core.bridge;
  await writeFile(
    join(core.folder, 'project/.pelmor/env-public.yaml'),
    `bank: { displayName: Bank, variables: { base: b, key: k, bank_key: '{{key}}' } }
shop: { variables: { base: s } }
empty: { variables: { key: } }
blank: { variables: { key: '', bank_key: '{{key}}', blank_key: '{{key}}' } }`,
  );
  const refusal = async (environment: string, url: string) => {
    await env.setActive(environment);
    return (await request.sendSecure({ url })).error;
  };
  expect(await refusal('', 'http://{{base}}')).toMatch(/`base`\. Choose the environment "Bank" or "shop"\.$/);
  expect(await refusal('shop', 'http://{{base}}/{{key}}')).toMatch(
    /`key`\. Choose the environment "Bank", or add them to the active one\.$/,
  );
  expect(await refusal('shop', 'http://{{base}}/{{bank_key}}')).toMatch(
    /"Bank", or add `bank_key` as `\{\{key\}\}` to the active one\.$/,
  );
  expect(await refusal('shop', 'http://{{base}}/{{blank_key}}')).toMatch(
    /Choose the environment "blank" and give `\{\{key\}\}` a value there, or add `blank_key` as .* active one\.$/,
  );
  for (const name of ['keys', 'user.name'])
    expect(await refusal('shop', `http://h/{{${name}}}`)).toContain('Add them to your active environment');
  expect(await refusal('shop', 'http://h/{{process.id}}')).toContain('Capture them in a prior request');
});

test('a prepared request goes out as it is', async () => {
  const server = await recordingServer();
  const url = `http://${server.host}/{{name}}`;
  const body = [
    ['text', '{{name}}'],
    ['file', { buffer: Buffer.from('bytes'), type: '', name: 'a.bin' }],
  ];
  // It may hold the marks that keep an answer from being filled in.
  const answer = await core.bridge.env.replaceVariables('{{process.answer}}');
  const options = { method: 'post', headers: { 'X-One': answer }, body, bodyHint: 'FormData' } as const;
  expect(await core.bridge.sendRequest(url, options)).toMatchObject({ status: 200, requestMeta: { url } });
  const [sent] = server.requests;
  expect(sent?.headers.map(([name]) => name)).toEqual([
    'X-One',
    'Content-Type',
    'Host',
    'Content-Length',
    'Connection',
  ]);
  expect(sent?.headers).toContainEqual(['X-One', '{{API_KEY}}']);
  expect(sent?.body.toString()).toMatch(
    /name="text"\r\n\r\n\{\{name\}\}\r\n.*filename="a.bin"\r\nContent-Type: application\/octet-stream\r\n\r\nbytes\r\n/s,
  );
  expect(await core.bridge.sendRequest('http://127.0.0.1:9', {})).toEqual({ statusText: 'ECONNREFUSED' });
  expect(await core.bridge.sendRequest(url, {}, { aborted: true })).toEqual({
    statusText: 'The request was aborted.',
  });
});

test("a window's request answers a digest challenge with the value that its script has set", async () => {
  const challenge = { 'www-authenticate': 'Digest realm="r", nonce="n", qop="auth"' };
  const server = await recordingServer((_request, response) =>
    response.writeHead(server.requests.length === 1 ? 401 : 200, challenge).end(),
  );
  const config = { username: '{{user}}', password: 'p', realm: '', algorithm: 'MD5' };
  const { status } = await core.bridge.request.sendSecure({
    url: `http://${server.host}/`,
    auth: { enabled: true, type: 'digest-auth', config },
    metadata: { scriptVariables: { user: 'Ada' } },
  });
  expect(status).toBe(200);
  expect(server.requests[1]?.headers).toContainEqual([
    'Authorization',
    expect.stringContaining('username="Ada"'),
  ]);
});
