import type { RequestState } from '@pelmor/contract';
import { hasJsonBody } from '../../request/hasJsonBody';
import type { ReplaceVariables } from '../../variables/unresolvedVariables';

const wholeQuery = /^\{"query":("[^"\\]*(?:\\.[^"\\]*)*")/;
const stringOrComment = /("""(?:\\"""|[\s\S])*?"""|"[^"\\\n]*(?:\\.[^"\\\n]*)*"|#.*)/;

/** Fills a text as the body of its request, whose headers are filled. */
export async function fillBody(text: string, request: Partial<RequestState>, replace: ReplaceVariables) {
  const isJson = hasJsonBody(request);
  const isGraphql = isJson && request.protocolType === 'graphql';
  return isGraphql ? fillGraphqlBody(text, replace) : replace(text, isJson);
}

async function fillGraphqlBody(body: string, replace: ReplaceVariables): Promise<string> {
  const [start = '', query] = wholeQuery.exec(body) ?? [];
  if (!query?.includes('{{')) return replace(body, true);
  const filled = await fillQuery(JSON.parse(query), replace);
  return `{"query":${JSON.stringify(filled)}${await replace(body.slice(start.length), true)}`;
}

/**
 * Fills a GraphQL query. In its strings, a value is escaped as in JSON: a quote in a server's answer would otherwise end
 * the string, and what follows would change the next query.
 */
export async function fillQuery(query: string, replace: ReplaceVariables): Promise<string> {
  let filled = '';
  for (const piece of query.split(stringOrComment)) filled += await replace(piece, /^"(?!"")/.test(piece));
  return filled;
}
