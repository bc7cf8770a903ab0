/*
 * Holds the Markdown guides to what they teach, in two ways. The first test parses a plugin's
 * guide and looks in it for the block types that its manifest owns. The second lays the guides out
 * as documents in a temporary project, runs that folder through the command line and compares what
 * local HTTP, socket and gRPC servers received with fixed expectations. An edit to an example in a
 * guide can therefore fail here without any change to code.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { describeBrokenBlock, readBlocks } from '@pelmor/document';
import { headerValues, recordingServer } from '@pelmor/engine/node/testing/recordingServer';
import { echoSocketServer, orderServer } from '@pelmor/engine/node/testing/streamServers';
import { temporaryProject } from '@pelmor/engine/node/testing/temporaryProject';
import { expect, test } from 'vitest';
import { pelmor } from './agentSession';
import { request, table } from './requestDocuments';

const read = (...names: string[]) => readFileSync(join(import.meta.dirname, '..', ...names), 'utf8');
const guideOf = (plugin: string) => read('plugins', `plugin-${plugin}`, 'src/skill.md');
const base = read('apps/desktop/skills/base.skill.md');

/** Written by the application alone, or an older name. */
const untaught = ['response', 'response-doc', 'api'];

test('the guide of a plugin has a readable example of each of its blocks', () => {
  const plugins = join(import.meta.dirname, '../plugins');
  for (const folder of readdirSync(plugins).filter((name) =>
    existsSync(join(plugins, name, 'manifest.json')),
  )) {
    const owned: string[] =
      JSON.parse(read('plugins', folder, 'manifest.json')).capabilities?.blocks?.owns ?? [];
    // Skipping comes before the guide is read, so a plugin that owns no blocks needs no
    // src/skill.md.
    if (owned.length === 0) continue;
    const guide = read('plugins', folder, 'src/skill.md');
    expect(guide, folder).toMatch(/^## Extension: .+\n\n\*\*Read this when:\*\* /);
    // The frame of a socket request is shown with its protocols.
    const blocks = [...readBlocks(guide + guideOf('websocket'))];
    expect(describeBrokenBlock(blocks), folder).toBeUndefined();
    // The blocks are searched as JSON text, so a type counts at whatever depth it is nested.
    for (const type of owned.filter((name) => !untaught.includes(name)))
      expect(JSON.stringify(blocks), folder).toContain(`"type":"${type}"`);
  }
});

test('the examples are documents that pelmor run sends as they say', async () => {
  const server = await recordingServer(({ target, body }, response) => {
    // Only /mcp speaks JSON-RPC. A message without an id is a notification and gets 202, a request
    // without a body leaves method empty and gets 405, and other targets fall through to the plain
    // answer below.
    const { id, method } =
      target === '/mcp' && body.length > 0 ? JSON.parse(`${body}`) : { id: undefined, method: '' };
    if (target === '/mcp' && id === undefined) return void response.writeHead(method ? 202 : 405).end();
    const started = {
      protocolVersion: '2025-03-26',
      capabilities: {},
      serverInfo: { name: 'shop', version: '1' },
    };
    const answer = method
      ? { jsonrpc: '2.0', id, result: method === 'initialize' ? started : { content: [] } }
      : { token: 't1', id: 7, items: [{ id: 1 }] };
    response.setHeader('Content-Type', 'application/json').end(JSON.stringify(answer));
  });
  const sockets = await echoSocketServer();
  // The base guide refers to a block by this uid. Giving it to the shared table lets the reference
  // resolve, which is where page=2 in the first expected request comes from.
  const paging = /blockUid: (\S+)/.exec(base)?.[1];
  const project = await temporaryProject({
    '.pelmor/': '',
    '.env': `baseUrl=http://${server.host}\nuser=ada\npassword=word\nAPI_SECRET=k-1\norderId=7\nhost=ws://${sockets.host}`,
    'data/photo.png': 'pixels',
    'shared/paging.pelm': table('query-table', { page: '2' }, { uid: paging }),
    'shared/logout.pelm': request('POST', '{{baseUrl}}/logout'),
    'guides/0.pelm': base,
    ...Object.fromEntries(
      ['faker', 'graphql', 'mcp', 'request-blocks', 'rest-api', 'websocket'].map((name) => [
        `guides/${name}.pelm`,
        guideOf(name),
      ]),
    ),
    'guides/scripts.pelm': request('GET', '{{baseUrl}}/scripted') + guideOf('scripts'),
  });
  // This server takes the project's folder, so the gRPC guide can be written only now, with the
  // real address in place of its fixed one.
  const orders = await orderServer(project.root);
  await project.write('guides/grpc.pelm', guideOf('grpc').replace('localhost:50051', orders.host));
  const { stdout, code } = await pelmor(
    project.root,
    project.path('home'),
    'run',
    'guides',
    '--env',
    '.env',
    '--json',
  );
  // Comparing the failed entries with an empty list prints them when the test fails.
  expect(JSON.parse(stdout).filter(({ success }: { success: boolean }) => !success)).toEqual([]);
  expect(code).toBe(0);
  expect(stdout).toContain('grpc.pelm');
  expect(sockets.clients.map((client) => client.request.url)).toEqual(['/feed']);

  const sent = server.requests.map(
    (one) => `${one.method} ${one.target} ${headerValues(one, 'Authorization')}${one.body}`,
  );
  // Texts match as substrings and the order of requests is not checked.
  for (const expected of [
    'GET /me?page=2 Bearer t1',
    'POST /logout',
    /^POST \/customers \{\s+"id": "[0-9a-f-]{36}".*"points": \d+/s,
    '"variables":{ "id": "7" }',
    '"name":"get_order"',
    `GET /customers/42/orders?state=open&limit=10 Basic ${btoa('ada:word')}`,
    'POST /orders { "customer": "ada", "quantity": 2 }',
    'PUT /orders/1 <order>',
    'POST /imports customer,quantity',
    'POST /subscriptions name=ada',
    /^POST \/photos .*filename="photo.png"/s,
    'PUT /photos/1 pixels',
    'GET /scripted',
  ])
    expect(sent).toContainEqual(
      typeof expected === 'string' ? expect.stringContaining(expected) : expect.stringMatching(expected),
    );
});
