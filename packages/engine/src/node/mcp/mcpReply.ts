import type { McpRequest, RequestState } from '@pelmor/contract';
import { parseExactJson } from '../../capture/exactJson';
import { readLiteral } from '../../variables/literalText';
import { assertRequestResolved, type ReplaceVariables } from '../../variables/unresolvedVariables';
import { jsonReply } from '../request/jsonReply';
import type { ResolvedRequest } from '../request/resolveRequest';
import type { HttpKindResult, SendSecureAdapter } from '../request/sendTypes';
import { runMcpOperationWithRetry } from './runMcpOperation';

export async function mcpReply(
  { url, headers, body, credentialNames }: ResolvedRequest,
  { mcp }: RequestState,
  { replaceVar, signal }: SendSecureAdapter,
): Promise<HttpKindResult> {
  const { operation = '', ...values } = mcp ?? {};
  const filled = (await fillTexts(values, replaceVar)) as Omit<McpRequest, 'operation'>;
  // Arguments with a variable outside quotes are JSON only once it is filled, so they come as the body; so do long numbers.
  if (body) filled[operation === 'get_prompt' ? 'promptArgs' : 'toolArgs'] = parseArguments(body);
  const {
    success,
    durationMs: _,
    ...outcome
  } = await runMcpOperationWithRetry({
    url,
    headers,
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

/** Fills the variables of every text in a value, at any depth. */
async function fillTexts(value: unknown, replace: ReplaceVariables): Promise<unknown> {
  if (typeof value === 'string') {
    const text = await replace(value);
    assertRequestResolved(text, {});
    return readLiteral(text);
  }
  if (Array.isArray(value)) return Promise.all(value.map((item) => fillTexts(item, replace)));
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).map(async ([name, item]) => [name, await fillTexts(item, replace)]);
  return Object.fromEntries(await Promise.all(entries));
}
