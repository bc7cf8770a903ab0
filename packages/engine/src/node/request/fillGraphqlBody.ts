import type { ReplaceVariables } from '../../variables/unresolvedVariables';

const wholeQuery = /^\{"query":("[^"\\]*(?:\\.[^"\\]*)*")/;
const stringOrComment = /("""(?:\\"""|[\s\S])*?"""|"[^"\\\n]*(?:\\.[^"\\\n]*)*"|#.*)/;

/**
 * Fills the JSON of a GraphQL request. In a string of the query itself, a value is escaped as in JSON: a quote in a
 * server's answer would otherwise end the string, and what follows would change the next query.
 */
export async function fillGraphqlBody(body: string, replace: ReplaceVariables): Promise<string> {
  const [start = '', query] = wholeQuery.exec(body) ?? [];
  if (!query?.includes('{{')) return replace(body, true);
  let filled = '';
  for (const piece of JSON.parse(query).split(stringOrComment))
    filled += await replace(piece, /^"(?!"")/.test(piece));
  return `{"query":${JSON.stringify(filled)}${await replace(body.slice(start.length), true)}`;
}
