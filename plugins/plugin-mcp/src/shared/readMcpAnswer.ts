/*
 * Reads the body of a response as an MCP answer, or as `{}` if nothing can be read from it.
 */
import { type ResponseObject, readableBody, readLeniently } from '@pelmor/sdk';

interface McpAnswer {
  result?: Record<string, unknown>;
}

export const readMcpAnswer = ({
  body,
  contentType,
}: Pick<ResponseObject, 'body' | 'contentType'>): McpAnswer =>
  (readLeniently(readableBody(body, contentType)) ?? {}) as McpAnswer;
