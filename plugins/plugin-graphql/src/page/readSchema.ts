/*
 * Makes a schema from text: from a file in SDL or introspection JSON, or from a server's answer to
 * the introspection query. Both ways return a usable schema or throw, so callers have no empty
 * result to handle.
 */
import type { ResponseObject } from '@pelmor/sdk';
import {
  buildClientSchema,
  buildSchema,
  GraphQLError,
  type GraphQLSchema,
  getIntrospectionQuery,
  type IntrospectionQuery,
} from 'graphql';

interface Answer extends Partial<IntrospectionQuery> {
  data?: IntrospectionQuery | null;
  errors?: { message?: string }[];
}

/** A schema that breaks a rule, or uses directives that its server declares, still completes fields. */
const lenient = { assumeValid: true };

export const introspectionQuery = getIntrospectionQuery();

/** From SDL, or from the JSON of an introspection, with or without its `data`. */
export function schemaFromFile(text: string): GraphQLSchema {
  // No SDL begins with a brace, so the first character tells the two formats apart.
  if (text.trimStart().startsWith('{')) {
    // `trim` also drops a byte order mark, which `JSON.parse` would refuse.
    const answer: Answer = JSON.parse(text.trim());
    const { __schema } = answer.data ?? answer;
    if (!__schema) throw new Error('This JSON is no result of an introspection: it has no "__schema".');
    return buildClientSchema({ __schema }, lenient);
  }
  try {
    return buildSchema(text, lenient);
  } catch (error) {
    const line = error instanceof GraphQLError && error.locations?.[0]?.line;
    throw line ? new Error(`Line ${line}: ${error.message}`) : error;
  }
}

export function schemaFromAnswer(
  text: string,
  { statusCode, statusMessage }: Pick<ResponseObject, 'statusCode' | 'statusMessage'>,
): GraphQLSchema {
  const answer = readAnswer(text);
  // A schema is enough, whatever the status and even with errors beside it.
  if (answer?.data?.__schema) return buildClientSchema(answer.data, lenient);
  const reason = String(answer?.errors?.[0]?.message ?? '');
  if (/introspection/i.test(reason))
    throw new Error('This server has introspection switched off. Load its schema from a file.');
  // Without a status message, 502 gives "502" and no blank after it.
  const status = `${statusCode} ${statusMessage}`.trim();
  throw new Error(`The server answered ${status} without a schema${reason ? `: ${reason}` : '.'}`);
}

function readAnswer(text: string): Answer | null {
  try {
    return JSON.parse(text);
  } catch {
    // An HTML page or an empty body ends here, so that the caller reports the status and not a
    // parsing error.
    return null;
  }
}
