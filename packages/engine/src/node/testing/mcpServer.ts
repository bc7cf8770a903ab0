/*
 * Runs an MCP server over HTTP that opens a transport and a protocol server for each new session
 * and finds them again by the session id header. The returned `sessions` map is the live one, so a
 * test that deletes from it makes the server forget that session. Requests pass the token check
 * and the discovery answer before any session is looked up.
 */
import { createServer } from 'node:http';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import { listenLocally } from './listenLocally';

/** A real MCP server whose sessions can be forgotten, as by a restart. Its list has two pages, and every tool but `greet` fails. */
export async function mcpServer() {
  const sessions = new Map<string, StreamableHTTPServerTransport>();
  const seen = { sessions: 0, authorization: [] as (string | undefined)[] };
  const server = createServer(async (request, response) => {
    if (request.headers.authorization === 'Bearer wrong') return response.writeHead(401).end();
    // The server names itself as its own authorization server, using the host that the client
    // called.
    if (request.url?.startsWith('/.well-known/')) {
      const origin = `http://${request.headers.host}`;
      return response.end(
        JSON.stringify({ authorization_servers: [origin], authorization_endpoint: `${origin}/authorize` }),
      );
    }
    const id = String(request.headers['mcp-session-id'] ?? '');
    let transport = sessions.get(id);
    // An id that is not in the map gets 404, which tells an MCP client to initialize anew. Without
    // an id, a new session is opened.
    if (id && !transport) return response.writeHead(404).end();
    if (!transport) {
      const opened = new StreamableHTTPServerTransport({
        sessionIdGenerator: () => crypto.randomUUID(),
        // The id exists only once the initialize request has been handled, so the transport is
        // stored from this callback and not where it is created.
        onsessioninitialized: (session) => {
          sessions.set(session, opened);
          seen.sessions++;
        },
      });
      const tools = new Server({ name: 'test', version: '1.0.0' }, { capabilities: { tools: {} } });
      tools.setRequestHandler(ListToolsRequestSchema, ({ params }) =>
        params?.cursor === 'second'
          ? { tools: [{ name: 'wave', inputSchema: { type: 'object' } }] }
          : {
              nextCursor: 'second',
              tools: [
                {
                  name: 'greet',
                  description: 'Says hello',
                  inputSchema: { type: 'object', properties: { name: { type: 'string' } } },
                },
              ],
            },
      );
      // A failing tool still answers with a normal result that carries `isError`, not with a
      // protocol error.
      tools.setRequestHandler(CallToolRequestSchema, ({ params }) => ({
        content: [{ type: 'text', text: `Hello ${params.arguments?.name}` }],
        ...(params.name !== 'greet' && { isError: true }),
      }));
      await tools.connect(opened);
      transport = opened;
    }
    await transport.handleRequest(request, response);
  });
  return { url: `http://127.0.0.1:${await listenLocally(server)}/mcp`, sessions, seen };
}
