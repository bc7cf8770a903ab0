import { createServer } from 'node:http';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import type { McpRequest } from '@pelmor/contract';
import { expect, test } from 'vitest';
import { sendSecureRequest } from '../request/sendSecureRequest';
import { listenLocally } from '../testing/listenLocally';

/** A real MCP server whose sessions can be forgotten, as by a restart. */
async function mcpServer() {
  const sessions = new Map<string, StreamableHTTPServerTransport>();
  const seen = { sessions: 0, authorization: [] as (string | undefined)[] };
  const server = createServer(async (request, response) => {
    if (request.headers.authorization === 'Bearer wrong') return response.writeHead(401).end();
    if (request.url?.startsWith('/.well-known/')) {
      const origin = `http://${request.headers.host}`;
      return response.end(
        JSON.stringify({ authorization_servers: [origin], authorization_endpoint: `${origin}/authorize` }),
      );
    }
    const id = String(request.headers['mcp-session-id'] ?? '');
    let transport = sessions.get(id);
    if (id && !transport) return response.writeHead(404).end();
    if (!transport) {
      const opened = new StreamableHTTPServerTransport({
        sessionIdGenerator: () => crypto.randomUUID(),
        onsessioninitialized: (session) => {
          sessions.set(session, opened);
          seen.sessions++;
        },
      });
      const tools = new Server({ name: 'test', version: '1.0.0' }, { capabilities: { tools: {} } });
      tools.setRequestHandler(ListToolsRequestSchema, () => ({
        tools: [{ name: 'greet', inputSchema: { type: 'object' } }],
      }));
      tools.setRequestHandler(CallToolRequestSchema, ({ params }) => ({
        content: [{ type: 'text', text: `Hello ${params.arguments?.name}` }],
      }));
      await tools.connect(opened);
      transport = opened;
    }
    await transport.handleRequest(request, response);
  });
  return { url: `http://127.0.0.1:${await listenLocally(server)}/mcp`, sessions, seen };
}

async function run(url: string, mcp: McpRequest, token = 'right') {
  const headers = [{ key: 'Authorization', value: `Bearer ${token}` }];
  const state = { url, headers, protocolType: 'mcp', mcp } as const;
  const result = await sendSecureRequest(state, { replaceVar: (text) => text.replace('{{who}}', 'Ada') });
  if (result.kind !== 'http') throw new Error('handed off');
  return { status: result.status, body: JSON.parse(Buffer.from(result.body ?? []).toString()) };
}

test('operations share a session, and open a new one when the server has forgotten it', async () => {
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
});

test('a refused login names the page where the user can authorise', async () => {
  const { url } = await mcpServer();
  expect(await run(url, { operation: 'list_tools' }, 'wrong')).toMatchObject({
    status: 0,
    body: { operation: 'list_tools', authRequired: true, authorizeUrl: new URL('/authorize', url).href },
  });
});
