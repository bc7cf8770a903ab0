import type { KeyValueRow, RequestState } from '@pelmor/contract';
import { expect, test } from 'vitest';
import { toSharedState } from '../../request/toPipelineRequest';
import { replaceReferences } from '../../variables/replaceReferences';
import { headerValues, recordingServer } from '../testing/recordingServer';
import { temporaryProject } from '../testing/temporaryProject';
import { requestFileReader } from './requestFileReader';
import { sendSecureRequest } from './sendSecureRequest';
import type { HttpKindResult, SendSecureAdapter } from './sendTypes';

const environment = {
  name: 'Ada',
  API_KEY: 'secret',
  long: '12345678901234567890',
  problem: 'application/problem+json; charset=utf-8',
};
const runtimeVariables = { answer: 'got {{API_KEY}}', quote: 'a "b"' };
const adapter: SendSecureAdapter = {
  replaceVar: (text, isJson) => replaceReferences(text, { environment, runtimeVariables }, isJson),
};

const rows = (...pairs: [key: string, value: string, more?: Partial<KeyValueRow>][]): KeyValueRow[] =>
  pairs.map(([key, value, more]) => ({ key, value, ...more }));

async function send(state: RequestState, more: Partial<SendSecureAdapter> = {}): Promise<HttpKindResult> {
  const result = await sendSecureRequest(state, { ...adapter, ...more });
  if (result.kind !== 'http') throw new Error(`handed off as ${result.protocol}`);
  return result;
}

test('every row arrives exactly', async () => {
  const server = await recordingServer();
  const { requestMeta } = await send({
    url: `${server.host}/{id}/{{name}}?x=1#part`,
    headers: rows(
      ['X-Name', '{{name}} ü\n'],
      ['X-Empty', ''],
      ['cookie', 'a=1'],
      ['Off', '{{no}}', { enabled: false }],
    ),
    cookies: rows(['b', '2'], ['c', '3']),
    pathParams: rows(['id', 'a/b'], ['name', 'never']),
    queryParams: rows(['y', '2 3'], ['empty', ''], ['gone', '{{no}}', { omitIfUnresolved: true }]),
  });
  const [request] = server.requests;
  if (!request) throw new Error('nothing arrived');
  expect(request.target).toBe('/a%2Fb/Ada?x=1&y=2%203&empty=');
  expect(headerValues(request, 'Cookie')).toEqual(['a=1; b=2; c=3']);
  expect(headerValues(request, 'X-Empty')).toEqual(['']);
  expect(Buffer.from(headerValues(request, 'X-Name').join(), 'latin1').toString()).toBe('Ada ü');
  expect(request.headers.map(([name]) => name)).toEqual(requestMeta.headers.map(({ key }) => key));
  expect(requestMeta.url).toBe(`http://${server.host}/a%2Fb/Ada?x=1&y=2%203&empty=#part`);
});

test('what a server answered is sent as it is, never filled in again', async () => {
  const server = await recordingServer();
  await send({
    method: 'POST',
    url: `http://${server.host}/`,
    headers: rows(['X-Answer', '{{process.answer}}']),
    queryParams: rows(['q', '{{process.answer}}']),
    body: '{"text":"{{process.answer}}","id":{{long}}}',
  });
  const [request] = server.requests;
  expect(request?.body.toString()).toBe('{"text":"got {{API_KEY}}","id":12345678901234567890}');
  expect(request?.headers).toContainEqual(['X-Answer', 'got {{API_KEY}}']);
  expect(request?.target).toBe('/?q=got%20%7B%7BAPI_KEY%7D%7D');
});

test.each<[string, Partial<RequestState>]>([
  ['"a \\"b\\""', { contentType: 'application/json' }],
  ['"a \\"b\\""', { contentType: 'text/plain', headers: rows(['content-type', '{{problem}}']) }],
  [
    '"a "b""',
    { contentType: 'text/plain', headers: rows(['content-type', '{{problem}}', { enabled: false }]) },
  ],
])('a quote in a value is sent as %s with %o', async (expected, state) => {
  const server = await recordingServer();
  await send({ method: 'POST', url: server.host, body: '"{{process.quote}}"', ...state });
  expect(server.requests[0]?.body.toString()).toBe(expected);
});

test.each<[string, Partial<RequestState>]>([
  ['the address', { url: '127.0.0.1:9/{{no}}' }],
  ['a variable whose name is a path row, too', { url: '127.0.0.1:9/{{no}}', pathParams: rows(['no', '5']) }],
  ['a header', { headers: rows(['X', '{{no}}']) }],
  ['a path row', { url: '127.0.0.1:9/{id}', pathParams: rows(['id', '{{no}}']) }],
  ['the body of a GET', { body: '{{no}}' }],
  ['a form row', { contentType: 'multipart/form-data', bodyParams: rows(['a', '{{no}}', { type: 'text' }]) }],
  ['a file path', { binary: '{{no}}' }],
  [
    'an argument of a tool',
    { protocolType: 'mcp', mcp: { operation: 'call_tool', toolArgs: { a: ['{{no}}'] } } },
  ],
])('nothing is sent while %s holds a variable without a value', async (_place, state) => {
  await expect(send({ url: '127.0.0.1:9', ...state })).rejects.toThrow(
    'Cannot send request: unresolved environment variable(s): `no`.',
  );
});

test('forms and files arrive whole, with the path of a file read in the project', async () => {
  const bytes = Buffer.from([0, 255, 13, 10, 1]);
  const project = await temporaryProject({ 'a b.png': bytes });
  const server = await recordingServer();
  const url = `http://${server.host}/`;
  const readFile = requestFileReader(project.root);

  const bodyParams = rows(['text', 'ü&=\n', { type: 'text' }], ['file', 'a b.png', { type: 'file' }]);
  const headers = rows(['content-type', 'multipart/form-data; boundary=wrong']);
  const sent = { method: 'POST', url, headers, bodyParams };
  const { requestMeta } = await send({ ...sent, contentType: 'multipart/form-data' }, { readFile });
  expect(requestMeta.body).toBe('text: ü&=\n\nfile: [file] a b.png');
  const [form] = server.requests;
  if (!form) throw new Error('nothing arrived');
  const types = headerValues(form, 'Content-Type');
  expect(types).toHaveLength(1);
  const parsed = await new Response(new Uint8Array(form.body), {
    headers: { 'content-type': `${types}` },
  }).formData();
  expect(parsed.get('text')).toBe('ü&=\n');
  const file = parsed.get('file') as File;
  expect([file.name, file.type, Buffer.from(await file.arrayBuffer())]).toEqual([
    'a b.png',
    'image/png',
    bytes,
  ]);

  await send({ method: 'POST', url, bodyParams, contentType: 'application/x-www-form-urlencoded' });
  expect(server.requests[1]?.body.toString()).toBe('text=%C3%BC%26%3D%0A');

  await send({ method: 'PUT', url, binary: '/a b.png' }, { readFile });
  expect(server.requests[2]?.body).toEqual(bytes);
  expect(server.requests[2]?.headers).toContainEqual(['Content-Type', 'image/png']);
  await expect(send({ method: 'PUT', url, binary: 'no.png' }, { readFile })).rejects.toThrow('"no.png"');
});

test('sessions are handed on resolved, and only tried where nothing can hold them', async () => {
  const url = 'wss://127.0.0.1:9/{{name}}';
  expect(await sendSecureRequest({ url, headers: rows(['A', '{{name}}']) }, adapter)).toMatchObject({
    kind: 'handoff',
    protocol: 'wss',
    resolvedUrl: 'wss://127.0.0.1:9/Ada',
    resolvedHeaders: { A: 'Ada' },
  });
  const subscription = { protocolType: 'graphql', operationType: 'subscription', body: '{{name}}' } as const;
  expect(await sendSecureRequest({ url, ...subscription }, adapter)).toMatchObject({
    protocol: 'graphql-subscription',
    resolvedBody: 'Ada',
  });
  for (const scheme of ['ws', 'grpc']) {
    const probe = await send({ url: `${scheme}://127.0.0.1:9` }, { isDesktopApp: false });
    expect(probe.status).toBe(0);
    expect(probe.statusText).toMatch('ECONNREFUSED');
  }
});

test.each([
  ['{ a(b: "{{process.quote}}") }', '{ a(b: "a \\"b\\"") }'],
  [
    '{ a(b: "", c: "\\"{{process.quote}}", d: {{process.quote}}) }',
    '{ a(b: "", c: "\\"a \\"b\\"", d: a "b") }',
  ],
  [
    '# don"t\n{ a(b: """5" {{process.quote}}""", c: "{{name}}") }',
    '# don"t\n{ a(b: """5" a "b"""", c: "Ada") }',
  ],
])('a value in a string of a GraphQL query stays in it: %s', async (query, sent) => {
  const server = await recordingServer();
  await send({
    method: 'POST',
    url: server.host,
    protocolType: 'graphql',
    contentType: 'application/json',
    body: `{"query":${JSON.stringify(query)},"variables":{"n": {{long}}, "q": "{{process.quote}}"}}`,
  });
  const variables = '{"n": 12345678901234567890, "q": "a \\"b\\""}';
  expect(server.requests[0]?.body.toString()).toBe(
    `{"query":${JSON.stringify(sent)},"variables":${variables}}`,
  );
});

test('all variables without a value are told at once', async () => {
  const config = { username: '{{user}}', password: '{{password}}' };
  const sent = send({
    url: '{{host}}/{id}',
    pathParams: rows(['id', '{{id}}']),
    headers: rows(['X-A', '{{process.a}}'], ['X-B', '{{b}}'], ['X-C', '{{c}}', { omitIfUnresolved: true }]),
    contentType: 'application/x-www-form-urlencoded',
    bodyParams: rows(['f', '{{field}}']),
    body: '{{body}}',
    auth: { enabled: true, type: 'basic-auth', config },
  });
  const unresolved = ['b', 'body', 'field', 'host', 'id', 'password', 'process.a', 'user'];
  await expect(sent).rejects.toMatchObject({ unresolved });
});

test('an API key stays with its server, whatever it is called', async () => {
  const other = await recordingServer();
  const server = await recordingServer((_request, response) =>
    response.writeHead(307, { location: `http://${other.host}/` }).end(),
  );
  const config = { key: 'X-Id', value: '{{API_KEY}}', in: 'header' };
  const state = toSharedState({ auth: { enabled: true, type: 'api-key', config } });
  const { requestMeta } = await send({ ...state, url: server.host });
  expect(server.requests[0]?.headers).toContainEqual(['X-Id', 'secret']);
  expect(other.requests.map((request) => headerValues(request, 'X-Id'))).toEqual([[]]);
  expect(requestMeta.credentialNames).toEqual(['X-Id']);
});

test('a "%" in the password of an address needs no encoding', async () => {
  const server = await recordingServer();
  await send({ url: `http://Ada:100%@${server.host}/` });
  const basic = Buffer.from('Ada:100%').toString('base64');
  expect(server.requests[0]?.headers).toContainEqual(['Authorization', `Basic ${basic}`]);
});

test('credentials are encoded after their variables are filled, and signed over what is sent', async () => {
  const server = await recordingServer();
  const project = await temporaryProject({ 'data.bin': Buffer.from('abc') });
  const url = `http://${server.host}/`;
  const config = { username: '{{name}}', password: '{{process.answer}}' };
  await send({ url, auth: { enabled: true, type: 'basic-auth', config } });
  const basic = Buffer.from('Ada:got {{API_KEY}}').toString('base64');
  expect(server.requests[0]?.headers).toContainEqual(['Authorization', `Basic ${basic}`]);

  const aws = { accessKey: 'a', secretKey: 's', region: 'eu-west-1', service: 'execute-api' };
  await send(
    { method: 'PUT', url, binary: 'data.bin', auth: { enabled: true, type: 'aws-signature', config: aws } },
    { readFile: requestFileReader(project.root) },
  );
  const hash = 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad';
  expect(server.requests[1]?.headers).toContainEqual(['x-amz-content-sha256', hash]);

  const missing = { ...config, password: '{{no}}' };
  await expect(send({ url, auth: { enabled: true, type: 'basic-auth', config: missing } })).rejects.toThrow(
    '`no`',
  );
  expect(server.requests).toHaveLength(2);
});

test.each([
  ['/users/7/{id}', '..', undefined],
  ['/users/7/{id}/more?a=1', '.', undefined],
  ['/users/7/%2E{id}', '.', undefined],
  ['/users/7/{id}', '...', '/users/7/...'],
  ['/users/7/{id}.json', '..', '/users/7/...json'],
  ['/users/7?from=/{id}', '..', '/users/7?from=/..'],
])('%s with the path value %s goes to %s', async (path, value, target) => {
  const server = await recordingServer();
  const sending = send({ url: server.host + path, pathParams: rows(['id', value]) });
  await (target ? sending : expect(sending).rejects.toThrow('The path parameter "id"'));
  expect(server.requests[0]?.target).toBe(target);
});

const digest: RequestState['auth'] = {
  enabled: true,
  type: 'digest-auth',
  config: { username: '{{name}}', password: '{{API_KEY}}', realm: '', algorithm: 'MD5' },
};
const challenge = { 'www-authenticate': 'Digest realm="r", nonce="n", qop="auth"' };

test('a digest challenge is answered once, with the file sent again', async () => {
  const project = await temporaryProject({ 'data.bin': 'abc' });
  const server = await recordingServer((_request, response) => response.writeHead(401, challenge).end());
  const { status, requestMeta } = await send(
    { method: 'PUT', url: `${server.host}/a?b=1`, binary: 'data.bin', auth: digest },
    { readFile: requestFileReader(project.root) },
  );
  expect(status).toBe(401);
  expect(server.requests.map((sent) => [`${sent.body}`, ...headerValues(sent, 'Authorization')])).toEqual([
    ['abc'],
    ['abc', expect.stringMatching(/^Digest username="Ada", .*uri="\/a\?b=1"/)],
  ]);
  expect(requestMeta.headers.at(-1)?.key).toBe('Authorization');
});

test('digest credentials answer their own origin alone, and no session goes without them', async () => {
  const other = await recordingServer((_request, response) => response.writeHead(401, challenge).end());
  const server = await recordingServer((sent, response) => {
    const location = sent.target === '/' ? '/moved' : `http://${other.host}/`;
    const isAnswered = headerValues(sent, 'Authorization').join().includes(`uri="${sent.target}"`);
    response.writeHead(isAnswered ? 302 : 401, { ...challenge, location }).end();
  });
  expect((await send({ url: server.host, auth: digest })).status).toBe(401);
  expect(server.requests.map(({ target }) => target)).toEqual(['/', '/', '/moved', '/moved']);
  expect(other.requests.map((sent) => headerValues(sent, 'Authorization'))).toEqual([[]]);
  await expect(send({ url: `ws://${server.host}`, auth: digest })).rejects.toThrow('Digest authentication');
});
