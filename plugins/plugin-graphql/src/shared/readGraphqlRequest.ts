import {
  findNode,
  findNodes,
  messageOf,
  type PelmBlock,
  textAttribute,
  textOf,
  withoutJsonComments,
} from '@pelmor/sdk';

export const missingUrl = 'The GraphQL request has no URL. Write one above its query.';

export interface GraphqlRequest {
  method: 'POST';
  url: string;
  /** JSON of the query and its variables; the variables keep their text, with long numbers and references. */
  body: string;
  contentType: 'application/json';
  operationType: string;
}

/** The GraphQL request of a section, or nothing when the section has none. */
export function readGraphqlRequest(section: PelmBlock): GraphqlRequest | undefined {
  const block = findNode(section, 'gqlquery');
  if (!block) return undefined;
  const queryBlock = findNode(block, 'gqlbody') ?? block;
  const query = textAttribute(queryBlock, 'body');
  const variables = readVariables([
    ...findNodes(block, 'gqlvariables'),
    ...findNodes(section, 'gqlvariables'),
  ]);
  return {
    method: 'POST',
    url:
      textOf(findNode(block, 'gqlurl')) || textOf(findNode(block, 'url')) || textAttribute(block, 'endpoint'),
    body: `{"query":${JSON.stringify(query)}${variables && `,"variables":${variables}`}}`,
    contentType: 'application/json',
    operationType: operationTypeOf(queryBlock),
  };
}

export const operationTypeOf = (queryBlock: PelmBlock): string =>
  readOperationType(textAttribute(queryBlock, 'body')) ??
  (textAttribute(queryBlock, 'operationType') || 'query');

function readVariables(blocks: PelmBlock[]): string {
  const text =
    blocks
      .map((block) => withoutJsonComments(textAttribute(block, 'body')).trim())
      .find((body) => body !== '') ?? '';
  if (text === '' || text.includes('{{')) return text;
  try {
    JSON.parse(text);
    return text;
  } catch (error) {
    throw new Error(`The GraphQL variables are not valid JSON: ${messageOf(error)}`);
  }
}

const queryToken = /"""(?:\\"""|[\s\S])*?"""|"(?:[^"\\\n]|\\.)*"|#.*|\{\{[^{}]*\}\}|[{}()]|[$@]?\w+/g;

/** The kind of the first operation that the query names: the first word of a definition, never one inside it. */
function readOperationType(query: string): string | undefined {
  let depth = 0;
  let startsDefinition = true;
  for (const [token] of query.matchAll(queryToken)) {
    if (token === '{' || token === '(') depth += 1;
    else if (token === '}' || token === ')') {
      depth -= 1;
      startsDefinition = token === '}';
    } else if (depth === 0 && /^\w/.test(token)) {
      if (startsDefinition && /^(query|mutation|subscription)$/.test(token)) return token;
      startsDefinition = false;
    }
  }
  return undefined;
}
