import type { McpRequest } from '@pelmor/contract';
import { AwsV4Signer } from 'aws4fetch';
import { expect, test, vi } from 'vitest';
import { sendSecureRequest } from '../request/sendSecureRequest';
import { mcpServer } from '../testing/mcpServer';
import { recordingServer } from '../testing/recordingServer';

let runs = 0;

async function run(
  url: string,
  mcp: McpRequest,
  token = 'right',
  body = '',
  apiKey = 'dev',
  environment = 'test',
) {
  runs += 1;
  // People write the same headers in another way.
  const headers = [
    { key: 'Authorization', value: `Bearer ${token}` },
    { key: runs % 2 ? 'X-Api-Key' : 'x-api-key', value: apiKey },
    { key: runs % 2 ? 'X-Request-Id' : 'X-Debug', value: `${runs}` },
  ];
  if (runs % 2) headers.reverse();
  const state = { url, headers, protocolType: 'mcp', mcp, body } as const;
  const replaceVar = (text: string) => text.replace('{{who}}', 'Ada');
  const result = await sendSecureRequest(state, { replaceVar, environment });
  if (result.kind !== 'http') throw new Error('handed off');
  const text = Buffer.from(result.body ?? []).toString();
  return { status: result.status, error: result.error, text, body: JSON.parse(text) };
}

test('a session is that of a server, an environment and credentials, and opened anew when the server has forgotten it', async () => {
  const server = await mcpServer();
  const listed = await run(server.url, { operation: 'list_tools' });
  expect(listed).toMatchObject({ status: 200, body: { result: { tools: [{ name: 'greet' }] } } });

  const call: McpRequest = { operation: 'call_tool', toolName: 'greet', toolArgs: { name: '{{who}}' } };
  const greeted = { status: 200, body: { result: { content: [{ text: 'Hello Ada' }] } } };
  expect(await run(server.url, call)).toMatchObject(greeted);
  expect(server.seen.sessions).toBe(1);
  server.sessions.clear();
  expect(await run(server.url, call)).toMatchObject(greeted);
  expect(server.seen.sessions).toBe(2);
  await run(server.url, call, 'right', '', 'live');
  expect(server.seen.sessions).toBe(3);
  await run(server.url, call, 'right', '', 'live', 'other');
  expect(server.seen.sessions).toBe(4);

  for (const consumerKey of ['ada', 'ada', 'bob']) {
    const config = {
      consumerKey,
      consumerSecret: 's',
      token: '',
      tokenSecret: '',
      signatureMethod: 'HMAC-SHA1',
    };
    const auth = { enabled: true, type: 'oauth1', config } as const;
    const state = { url: server.url, protocolType: 'mcp', mcp: { operation: 'list_tools' }, auth } as const;
    await sendSecureRequest(state, { replaceVar: (text) => text });
  }
  expect(server.seen.sessions).toBe(6);
});

test('each request of a session has a signature of its own', async () => {
  const { url } = await mcpServer();
  const sent = vi.spyOn(globalThis, 'fetch');
  const config = { accessKey: 'a', secretKey: 's', region: 'eu-west-1', service: 'execute-api' };
  const auth = { enabled: true, type: 'aws-signature', config } as const;
  const state = { url, protocolType: 'mcp', mcp: { operation: 'list_tools' }, auth } as const;
  await sendSecureRequest(state, { replaceVar: (text) => text });
  const requests = sent.mock.calls.map(([address, init]) => new Request(address, init));
  expect(requests.filter(({ method }) => method === 'POST')).toHaveLength(3);
  for (const { headers, method, body } of requests) {
    const signer = new AwsV4Signer({
      ...config,
      accessKeyId: 'a',
      secretAccessKey: 's',
      datetime: headers.get('x-amz-date') ?? '',
      method,
      url,
      body: await new Response(body).text(),
    });
    expect(headers.get('authorization')).toBe(await signer.authHeader());
  }
});

test('credentials that no session can have are refused before one is opened', async () => {
  const { url, seen } = await mcpServer();
  const config = { username: 'a', password: 'b', realm: '', algorithm: 'MD5' };
  const auth = { enabled: true, type: 'digest-auth', config } as const;
  const state = { url, protocolType: 'mcp', mcp: { operation: 'list_tools' }, auth } as const;
  await expect(sendSecureRequest(state, { replaceVar: (text) => text })).rejects.toThrow('Digest');
  expect(seen.sessions).toBe(0);
});

test('long numbers in the arguments keep their digits', async () => {
  const { url } = await mcpServer();
  const sent = vi.spyOn(globalThis, 'fetch');
  await run(url, { operation: 'call_tool', toolName: 'greet' }, 'right', '{"name": 9007199254740993}');
  expect(sent.mock.calls.map(([, init]) => init?.body)).toContainEqual(
    expect.stringContaining('"arguments":{"name":9007199254740993}'),
  );
});

test.each([
  ['application/json', (text: string) => text],
  ['text/event-stream', (text: string) => `retry: 9\nid: 1234567890123456789\n\ndata: ${text}\n\n`],
])('long numbers in an answer of the type %s keep their digits', async (type, pack) => {
  const answers: Record<string, string> = {
    initialize: '"protocolVersion":"2025-03-26","capabilities":{},"serverInfo":{"name":"a","version":"1"}',
    'tools/call':
      '"content":[{"type":"text","text":"of 9007199254740995"}],"structuredContent":{"id":9007199254740993}',
  };
  const server = await recordingServer(({ body }, response) => {
    const { id, method } = JSON.parse(body.toString() || '{}');
    if (id === undefined) return response.writeHead(method ? 202 : 405).end();
    response.writeHead(200, { 'Content-Type': type });
    response.end(pack(`{"jsonrpc":"2.0","id":${id},"result":{${answers[method]}}}`));
  });
  const { text } = await run(`http://${server.host}/`, { operation: 'call_tool', toolName: 'find' });
  expect(text).toContain('"id": 9007199254740993');
  expect(text).toContain('of 9007199254740995');
});

test('a list is read to its last page when that is asked for', async () => {
  const { url } = await mcpServer();
  const { body } = await run(url, { operation: 'list_tools', allPages: true });
  expect(body.result).toMatchObject({ tools: [{ name: 'greet' }, { name: 'wave' }] });
});

test('a refused login names the page where the user can authorise', async () => {
  const { url } = await mcpServer();
  expect(await run(url, { operation: 'list_tools' }, 'wrong')).toMatchObject({
    status: 0,
    error: expect.stringContaining(`Authorise at ${new URL('/authorize', url).href}`),
    body: { operation: 'list_tools', authRequired: true, authorizeUrl: new URL('/authorize', url).href },
  });
});

test('a server that is down is named with the reason', async () => {
  expect(await run('http://127.0.0.1:2/mcp', { operation: 'list_tools' })).toMatchObject({
    status: 0,
    error: expect.stringMatching(/^The request to 127.0.0.1:2 failed: .*ECONNREFUSED/),
  });
});

test.each(['application/json', 'text/event-stream'])(
  'an endless answer of the type %s is given up, and its connection closed',
  async (type) => {
    const closed = vi.fn();
    const server = await recordingServer((_request, response) => {
      response.writeHead(200, { 'Content-Type': type }).on('close', closed);
      // An id makes a stream one that the library opens again.
      const piece = `id: 1\ndata: ${'x'.repeat(2 ** 20)}\n\n`;
      const write = () => {
        while (!response.destroyed && response.write(piece));
      };
      response.on('drain', write);
      write();
    });
    const { body } = await run(`http://${server.host}/`, { operation: 'list_tools' });
    expect(body.error).toMatch(/^The request to .* failed: the response is larger than 20 MB$/);
    await expect.poll(() => closed.mock.calls).toHaveLength(1);
    expect(server.requests).toHaveLength(1);
  },
);

test.each([
  ['application/json', '{"hello": "world"}'],
  ['application/json', '<html>'],
  ['text/html', '<html>'],
])('an answer of the type %s that is no MCP message is called that: %s', async (type, text) => {
  const server = await recordingServer((_request, response) =>
    response.writeHead(200, { 'Content-Type': type }).end(text),
  );
  const { body } = await run(`http://${server.host}/`, { operation: 'list_tools' });
  expect(body.error).toBe(
    `What ${server.host} answered is no MCP message, so the address may not be that of an MCP server.`,
  );
});
