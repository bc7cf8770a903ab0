// Swagger 2 in the terms of OpenAPI 3, as far as the reader looks.
import { type Fields, listOf, lookUp, textOf } from '../values';

const styles: Record<string, string> = { ssv: 'spaceDelimited', pipes: 'pipeDelimited', tsv: 'tabDelimited' };
/**
 * Flow names that both versions share, such as `password`, aren't listed and pass through
 * unchanged.
 */
const flows: Record<string, string> = { application: 'clientCredentials', accessCode: 'authorizationCode' };

export function swaggerServers({ schemes, host, basePath }: Fields): Fields[] {
  // Without a host just the base path is left, for example `/v1`, and readOpenApi then notes that
  // a server has no host.
  if (!host) return [{ url: textOf(basePath) }];
  const offered = listOf(schemes).length ? listOf(schemes) : ['https'];
  return offered.map((scheme) => ({ url: `${textOf(scheme)}://${textOf(host)}${textOf(basePath)}` }));
}

export function swaggerScheme(scheme: Fields): Fields {
  if (scheme.type === 'basic') return { type: 'http', scheme: 'basic' };
  const flow = textOf(scheme.flow);
  // The scheme serves as its own flow: its `tokenUrl` and `authorizationUrl` stand directly on it,
  // while readScheme looks for them in a flow.
  return { ...scheme, flows: { [lookUp(flows, flow) ?? flow]: scheme } };
}

/**
 * Swagger 2 puts a type on the parameter itself, so a copy of it serves as the schema, without
 * `required`, which in a schema is a list of names. `multi` repeats the key; `ssv` joins a and b
 * to `a b`; `csv` gets no style here and ends up joined by commas.
 */
const withSchema = (parameter: Fields): Fields => ({
  ...parameter,
  schema: parameter.schema ?? { ...parameter, required: undefined },
  style: lookUp(styles, textOf(parameter.collectionFormat)),
  explode: parameter.collectionFormat === 'multi',
});

/** There a body and the fields of a form are parameters. */
export function swaggerInput(
  given: Fields[],
  consumes: unknown,
): { parameters: Fields[]; requestBody: unknown } {
  const parameters = given.map(withSchema);
  const types = listOf(consumes).map(textOf);
  const body = parameters.find((parameter) => parameter.in === 'body');
  const fields = parameters.filter((parameter) => parameter.in === 'formData');
  const byName = (value: (field: Fields) => unknown) =>
    Object.fromEntries(fields.map((field) => [textOf(field.name), value(field)]));
  const isMultipart = fields.some(({ type }) => type === 'file') || types[0] === 'multipart/form-data';
  const form = {
    [isMultipart ? 'multipart/form-data' : 'application/x-www-form-urlencoded']: {
      schema: { type: 'object', properties: byName(({ schema }) => schema) },
      encoding: byName((field) => field),
      optional: byName(({ required }) => required !== true),
    },
  };
  // The body parameter carries a `schema`, so it can stand as the media object of each type.
  const bodies =
    body && Object.fromEntries((types.length ? types : ['application/json']).map((type) => [type, body]));
  // Form fields stay among the parameters. They make no rows, since readOperation asks for query,
  // header and cookie, but its list of parameters names them.
  return {
    parameters: parameters.filter((parameter) => parameter !== body),
    requestBody: { content: bodies ?? (fields.length ? form : {}), description: body?.description },
  };
}
