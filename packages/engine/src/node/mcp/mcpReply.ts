import type { RequestState } from '@pelmor/contract';
import { readLiteral } from '../../variables/literalText';
import { assertRequestResolved, type ReplaceVariables } from '../../variables/unresolvedVariables';
import { jsonReply } from '../request/jsonReply';
import type { ResolvedRequest } from '../request/resolveRequest';
import type { HttpKindResult } from '../request/sendTypes';
import { runMcpOperationWithRetry } from './runMcpOperation';

export async function mcpReply(
  { url, headers }: ResolvedRequest,
  { mcp }: RequestState,
  replace: ReplaceVariables,
): Promise<HttpKindResult> {
  const { operation = '', ...values } = mcp ?? {};
  const filled = (await fillTexts(values, replace)) as typeof values;
  const {
    success,
    durationMs: _,
    ...outcome
  } = await runMcpOperationWithRetry({
    url,
    headers,
    operation,
    ...filled,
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
    },
  });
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
