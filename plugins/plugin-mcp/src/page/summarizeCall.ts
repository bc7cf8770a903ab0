/*
 * Writes an MCP call as the JSON-RPC message that the history shows. The subject of the operation
 * decides on the params: none for a listing, otherwise a name or uri, plus arguments where the
 * operation takes them.
 */
import type { McpOperation, RequestState } from '@pelmor/sdk';
import type { HistoryRequest } from '@pelmor/sdk/ui';
import { subjectOf } from '../shared/operations';

const METHODS: Record<McpOperation, string> = {
  list_tools: 'tools/list',
  call_tool: 'tools/call',
  list_resources: 'resources/list',
  read_resource: 'resources/read',
  list_prompts: 'prompts/list',
  get_prompt: 'prompts/get',
};

/** The operation as the message that carries it, for the history. */
export function summarizeCall({ mcp, body }: RequestState): Partial<HistoryRequest> {
  if (!mcp) return {};
  const subject = subjectOf(mcp.operation);
  // The message is joined as text because arguments like `{"a": {{a}}}` aren't JSON and have to go
  // in as they stand.
  const params = subject
    ? [`"${subject.noun === 'resource' ? 'uri' : 'name'}":${JSON.stringify(mcp[subject.attribute])}`]
    : [];
  if (subject?.argumentsField) {
    const parsed = mcp[subject.argumentsField];
    // With a reference outside quotes, the arguments are a text.
    params.push(`"arguments":${parsed === undefined ? body : JSON.stringify(parsed)}`);
  }
  return {
    body: `{"jsonrpc":"2.0","id":1,"method":"${METHODS[mcp.operation]}","params":{${params.join(',')}}}`,
    contentType: 'application/json',
    notInCurl: ['the handshake that opens an MCP session'],
  };
}
