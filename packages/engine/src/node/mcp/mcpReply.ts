import type { McpRequest } from '@pelmor/contract';
import { parseExactJson } from '../../capture/exactJson';
import { isCredentialHeader } from '../../credentialHeaders';
import type { HeaderRecord } from '../http/headers';
import { jsonReply } from '../request/jsonReply';
import type { ResolvedRequest } from '../request/resolveRequest';
import type { HttpKindResult, SendSecureAdapter } from '../request/sendTypes';
import { runMcpOperationWithRetry } from './runMcpOperation';

export async function mcpReply(
  { url, headers, body, mcp, auth, credentialNames }: ResolvedRequest,
  unsigned: HeaderRecord,
  { signal, environment }: SendSecureAdapter,
): Promise<HttpKindResult> {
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
    credentials: [
      auth,
      ...Object.entries(unsigned)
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
    body: { operation, ...outcome },
    protocol: 'mcp',
    requestMeta: {
      method: 'MCP',
      url,
      headers: Object.entries(headers).map(([key, value]) => ({ key, value })),
      httpVersion: 'MCP/Streamable-HTTP',
      ...(credentialNames.length > 0 && { credentialNames }),
    },
  });
}

function parseArguments(text: string): Record<string, unknown> {
  try {
    return parseExactJson(text) as Record<string, unknown>;
  } catch (failure) {
    throw new Error(`The arguments are not valid JSON: ${(failure as Error).message}`);
  }
}
