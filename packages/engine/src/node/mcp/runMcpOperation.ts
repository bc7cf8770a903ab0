import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import {
  StreamableHTTPClientTransport,
  StreamableHTTPError,
} from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { ResultSchema } from '@modelcontextprotocol/sdk/types.js';
import { type McpRequest, messageOf } from '@pelmor/contract';
import type { OutgoingRequest } from '../../authentication/authorizeRequest';
import { stringifyExactJson } from '../../capture/exactJson';
import { getHeader } from '../../request/getHeader';
import type { HeaderRecord } from '../http/headers';
import { limitedFetch } from '../http/limitSize';
import { RequestFailure } from '../http/requestFailure';
import { discoverMcpAuthorizeUrl } from './discoverMcpAuthorizeUrl';
import { keepLongNumbers, restoreLongNumbers } from './longNumbers';
import { getMcpOAuthToken } from './mcpOAuthTokens';

export interface McpOperationInput extends Omit<McpRequest, 'operation'> {
  url: string;
  headers: HeaderRecord;
  /** The headers that carry the credentials of one of the session's requests: each has its own signature. */
  authorize?: (request: OutgoingRequest) => Promise<HeaderRecord>;
  /** As they are configured, since a signature differs each time. */
  credentials: unknown;
  /** Whatever tells the environments of a program apart. */
  environment: unknown;
  operation: string;
  signal?: AbortSignal;
}

export interface McpOperationResult {
  success: boolean;
  result?: Record<string, unknown>;
  error?: string;
  authRequired?: boolean;
  authorizeUrl?: string;
  durationMs: number;
}

interface Session {
  id: string;
  protocolVersion?: string;
}

type AskPage = (cursor?: string) => Promise<Record<string, unknown>>;

const MCP_STEP_TIMEOUT_MS = 15_000;
const MOST_PAGES = 200;
/** The library's code for a content type that is neither JSON nor an event stream. */
const NO_MCP_CONTENT = -1;
/** Stands for the arguments until the message is sent: the library would round their long numbers. */
const ARGUMENTS = crypto.randomUUID();
const identity = { name: 'pelmor', version: '1.0.0' };

/** By environment, then by server and credentials. They stay open on their servers. */
const sessionsOf = new Map<unknown, Map<string, Session>>();

export async function runMcpOperationWithRetry(input: McpOperationInput): Promise<McpOperationResult> {
  const start = performance.now();
  try {
    return await runMcpOperation(input, start);
  } catch {
    return runMcpOperation(input, start);
  }
}

/** Fails only when it is stopped, or when the server no longer knows the session, so that the next try opens a new one. */
export async function runMcpOperation(input: McpOperationInput, start: number): Promise<McpOperationResult> {
  const login = await storedLogin(input);
  const headers = { ...input.headers, ...login };
  input.signal?.throwIfAborted();
  const sessions = sessionsOf.get(input.environment) ?? new Map<string, Session>();
  sessionsOf.set(input.environment, sessions);
  const key = JSON.stringify([input.url, input.credentials, login]);
  const session = sessions.get(key);
  const durationMs = () => Math.round(performance.now() - start);
  const client = new Client(identity, { capabilities: {} });
  const close = () => client.close().catch(() => {});
  input.signal?.addEventListener('abort', close);
  let tooLong: Error | undefined;
  // The library would open a stream again that failed, and go on waiting.
  const fetch = limitedFetch((reason) => {
    tooLong = new RequestFailure(reason, new URL(input.url));
    close();
  });
  try {
    const transport = new StreamableHTTPClientTransport(new URL(input.url), {
      requestInit: { headers },
      fetch: async (address, init) =>
        keepLongNumbers(await fetch(address, await finishRequest(address, init, input))),
      ...(session && { sessionId: session.id }),
    });
    if (session?.protocolVersion) transport.setProtocolVersion(session.protocolVersion);
    await withTimeout(client.connect(transport), MCP_STEP_TIMEOUT_MS, 'MCP connect');
    if (transport.sessionId)
      sessions.set(key, { id: transport.sessionId, protocolVersion: transport.protocolVersion });
    const request = operationRequest(input);
    const ask: AskPage = (cursor) =>
      withTimeout(
        client.request(cursor ? { ...request, params: { cursor } } : request, ResultSchema),
        MCP_STEP_TIMEOUT_MS,
        input.operation,
      );
    const result = restoreLongNumbers(await (input.allPages ? readAllPages(ask) : ask()));
    return { success: true, result, durationMs: durationMs() };
  } catch (failure) {
    input.signal?.throwIfAborted();
    const error = tooLong ?? failure;
    const code = error instanceof Error && 'code' in error ? error.code : undefined;
    if (session && code === 404) {
      sessions.delete(key);
      throw error;
    }
    const authRequired = code === 401;
    const authorizeUrl = authRequired ? await discoverMcpAuthorizeUrl(input.url) : undefined;
    return {
      success: false,
      error: describeFailure(error, input.url),
      authRequired,
      ...(authorizeUrl && { authorizeUrl }),
      durationMs: durationMs(),
    };
  } finally {
    input.signal?.removeEventListener('abort', close);
    await close();
  }
}

/** `fetch` itself says only "fetch failed", and the library lists how an answer differs from each kind of message. */
function describeFailure(error: unknown, url: string): string {
  if (error instanceof TypeError && error.cause) return new RequestFailure(error.cause, new URL(url)).message;
  const isOtherJson = error instanceof SyntaxError || (error instanceof Error && error.name === 'ZodError');
  if (isOtherJson || (error instanceof StreamableHTTPError && error.code === NO_MCP_CONTENT))
    return `What ${new URL(url).host} answered is no MCP message, so the address may not be that of an MCP server.`;
  return messageOf(error);
}

async function readAllPages(ask: AskPage): Promise<Record<string, unknown>> {
  const lists = new Map<string, unknown[]>();
  let cursor: string | undefined;
  for (let count = 0; count < MOST_PAGES; count++) {
    const page = await ask(cursor);
    for (const [name, items] of Object.entries(page))
      if (Array.isArray(items)) lists.set(name, (lists.get(name) ?? []).concat(items));
    if (typeof page.nextCursor !== 'string' || !page.nextCursor) return Object.fromEntries(lists);
    cursor = page.nextCursor;
  }
  throw new Error(`The server's list has more than ${MOST_PAGES} pages. Type the name instead.`);
}

async function storedLogin({ url, headers, authorize }: McpOperationInput): Promise<HeaderRecord> {
  if (authorize || getHeader(headers, 'Authorization') !== undefined) return {};
  const token = await getMcpOAuthToken(url);
  return token ? { Authorization: `${token.token_type || 'Bearer'} ${token.access_token}` } : {};
}

async function finishRequest(address: string | URL, init: RequestInit = {}, input: McpOperationInput) {
  const { toolArgs, promptArgs, operation, authorize } = input;
  const given = (operation === 'get_prompt' ? promptArgs : toolArgs) ?? {};
  const { method = 'GET' } = init;
  const body =
    typeof init.body === 'string'
      ? init.body.replace(`"${ARGUMENTS}"`, () => stringifyExactJson(given))
      : undefined;
  const headers = Object.fromEntries(new Headers(init.headers));
  const credentials = await authorize?.({ method, url: String(address), headers, body });
  return { ...init, body, headers: { ...headers, ...credentials } };
}

function operationRequest(input: McpOperationInput): { method: string; params?: Record<string, unknown> } {
  const { operation, toolName = '', resourceUri = '', promptName = '' } = input;
  switch (operation) {
    case 'list_tools':
      return { method: 'tools/list' };
    case 'call_tool':
      return { method: 'tools/call', params: { name: toolName, arguments: ARGUMENTS } };
    case 'list_resources':
      return { method: 'resources/list' };
    case 'read_resource':
      return { method: 'resources/read', params: { uri: resourceUri } };
    case 'list_prompts':
      return { method: 'prompts/list' };
    case 'get_prompt':
      return { method: 'prompts/get', params: { name: promptName, arguments: ARGUMENTS } };
    default:
      throw new Error(`Unknown MCP operation: ${operation}`);
  }
}

/** Gives up waiting; the task itself isn't stopped. */
export async function withTimeout<Result>(
  task: Promise<Result>,
  milliseconds: number,
  label: string,
): Promise<Result> {
  let timer: NodeJS.Timeout | undefined;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`${label} timed out after ${milliseconds}ms`)), milliseconds);
  });
  try {
    return await Promise.race([task, limit]);
  } finally {
    clearTimeout(timer);
  }
}
