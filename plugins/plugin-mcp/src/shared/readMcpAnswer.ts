import { type ResponseObject, readableBody, readLeniently } from '@pelmor/sdk';

interface McpAnswer {
  result?: Record<string, unknown>;
  error?: string;
  authRequired?: boolean;
  authorizeUrl?: string;
}

export const readMcpAnswer = ({
  body,
  contentType,
}: Pick<ResponseObject, 'body' | 'contentType'>): McpAnswer =>
  (readLeniently(readableBody(body, contentType)) ?? {}) as McpAnswer;

/** Nothing for a response of another protocol, or one that didn't fail. */
export function describeMcpFailure(response: ResponseObject): string | undefined {
  if (response.protocol !== 'mcp' || response.statusCode !== 0) return undefined;
  const { error = response.error, authRequired, authorizeUrl } = readMcpAnswer(response);
  if (!authRequired) return error;
  const where = authorizeUrl ? ` Authorise at ${authorizeUrl}` : '';
  return `The server wants credentials.${where}\nAdd them to this section with /auth.\n${error}`;
}
