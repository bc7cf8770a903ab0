import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { stringifyExactJson } from '@pelmor/engine';

export function jsonTextResult(answer: unknown, isError = false): CallToolResult {
  return { content: [{ type: 'text', text: stringifyExactJson(answer, 2) }], ...(isError && { isError }) };
}
