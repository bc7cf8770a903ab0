import {
  findNode,
  type McpOperation,
  type McpRequest,
  type PelmBlock,
  textAttribute,
  textOf,
  withoutJsonComments,
} from '@pelmor/sdk';
import { subjectOf } from './operations';

interface BuiltRequest {
  protocolType: 'mcp';
  method: 'MCP';
  url: string;
  mcp: McpRequest;
  body?: string;
  contentType?: 'application/json';
  errorMessage?: string;
}

/** A record would round it, and the sender doesn't. */
const longNumber = /[:[,]\s*-?\d{16}/;

/** The MCP request of a section, or nothing when the section has none. One that can't be sent has no `url`. */
export function readMcpRequest(section: PelmBlock): BuiltRequest | undefined {
  const block = findNode(section, 'mcp-request');
  if (!block) return undefined;
  const fields = findNode(block, 'mcp-operation');
  const mcp: McpRequest = { operation: (textAttribute(fields, 'operation') || 'list_tools') as McpOperation };
  // Only the pickers set it.
  if (fields?.attrs?.allPages === true) mcp.allPages = true;
  const request = {
    protocolType: 'mcp',
    method: 'MCP',
    url: textOf(findNode(block, 'mcpurl')),
    mcp,
  } as const;
  const refuse = (errorMessage: string) => ({ ...request, url: '', errorMessage });
  if (!request.url) return refuse("The MCP request has no address. Write the server's above the operation.");

  const subject = subjectOf(mcp.operation);
  if (!subject) return request;
  mcp[subject.attribute] = textAttribute(fields, subject.attribute).trim();
  if (!mcp[subject.attribute])
    return refuse(`The MCP request names no ${subject.noun}. Type one, or pick it from the server's list.`);
  if (!subject.argumentsField) return request;

  const text = withoutJsonComments(textAttribute(fields, 'body')).trim() || '{}';
  const asText = { ...request, body: text, contentType: 'application/json' } as const;
  try {
    const parsed = JSON.parse(text);
    if (longNumber.test(text)) return asText;
    mcp[subject.argumentsField] = parsed;
  } catch (failure) {
    // With a variable outside quotes, only the sender can read it.
    if (text.includes('{{')) return asText;
    return refuse(`The arguments are not valid JSON: ${(failure as Error).message}`);
  }
  return request;
}
