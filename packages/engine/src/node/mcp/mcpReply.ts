import type { McpRequest } from '@pelmor/contract';
import { authorizeRequest } from '../../authentication/authorizeRequest';
import { parseExactJson } from '../../capture/exactJson';
import { isCredentialHeader } from '../../credentialHeaders';
import { jsonReply } from '../request/jsonReply';
import type { ResolvedRequest } from '../request/resolveRequest';
import type { HttpKindResult, SendSecureAdapter } from '../request/sendTypes';
import { type McpOperationResult, runMcpOperationWithRetry } from './runMcpOperation';

export async function mcpReply(
  { url, headers, body, mcp, auth, credentialNames }: ResolvedRequest,
  { signal, environment }: SendSecureAdapter,
): Promise<HttpKindResult> {
  const sent = { ...headers };
  // A refusal within the session would be reported as the server's failure.
  if (auth) await authorizeRequest(auth, { method: 'POST', url, headers });
  const { operation = '', ...values } = mcp ?? {};
  const filled: Omit<McpRequest, 'operation'> = values;
  // Arguments with a variable outside quotes are JSON only once it is filled, so they come as the body; so do long numbers.
  if (body) filled[operation === 'get_prompt' ? 'promptArgs' : 'toolArgs'] = parseArguments(body);
  const {
    success,
    durationMs: _,
    ...outcome
  } = await runMcpOperationWithRetry({
    url,
    headers,
    authorize:
      auth &&
      (async (request) => {
        const added = await authorizeRequest(auth, request);
        Object.assign(sent, added);
        return added;
      }),
    credentials: [
      auth,
      ...Object.entries(headers)
        .filter(([name]) => isCredentialHeader(name) || credentialNames.includes(name))
        .map(([name, value]) => [name.toLowerCase(), value])
        .sort(),
    ],
    environment,
    operation,
    ...filled,
    signal,
  });
  return jsonReply({
    status: success ? 200 : 0,
    statusText: success ? 'OK' : 'MCP request failed',
    error: describeFailure(outcome),
    body: { operation, ...outcome },
    protocol: 'mcp',
    requestMeta: {
      method: 'MCP',
      url,
      headers: Object.entries(sent).map(([key, value]) => ({ key, value })),
      httpVersion: 'MCP/Streamable-HTTP',
      ...(credentialNames.length > 0 && { credentialNames }),
    },
  });
}

function describeFailure({
  error,
  authRequired,
  authorizeUrl,
}: Partial<McpOperationResult>): string | undefined {
  if (!authRequired) return error;
  const where = authorizeUrl ? ` Authorise at ${authorizeUrl}` : '';
  return `The server wants credentials.${where}\nAdd them to this section with /auth.\n${error}`;
}

function parseArguments(text: string): Record<string, unknown> {
  try {
    return parseExactJson(text) as Record<string, unknown>;
  } catch (failure) {
    throw new Error(`The arguments are not valid JSON: ${(failure as Error).message}`);
  }
}
