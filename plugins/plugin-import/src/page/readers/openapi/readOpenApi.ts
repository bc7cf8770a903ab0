/*
 * Builds a collection from an API description, in the terms of OpenAPI 3 or Swagger 2. The paths
 * are flattened into operations; for each, the security is chosen, a request is built with example
 * values, and it goes into the folder of its first tag. On the way the variables that the requests
 * refer to are gathered, and these decide afterwards whether environments are made and which
 * private variables are declared. Parts that are left out, such as callbacks and webhooks, are
 * noted on the request or the collection.
 */
import { messageOf, referenceNames } from '@pelmor/sdk';
import type { Auth, Collection, Folder, Row, SourceRequest } from '../../Collection';
import {
  at,
  described,
  entriesOf,
  type Fields,
  fieldsOf,
  isFields,
  listOf,
  noteIf,
  readItems,
  recordsOf,
} from '../values';
import { swaggerInput, swaggerScheme, swaggerServers } from './fromSwagger';
import { formStyleRows, headerValue, pathTemplate } from './parameterStyles';
import { readRequestBody } from './readRequestBody';
import { readSecurity, type Security } from './readSecurity';
import { exampleOf } from './samples';

/**
 * The keys of a path item that stand for operations; others, such as `parameters` or `summary`,
 * are passed over.
 */
const methods = ['get', 'put', 'post', 'delete', 'options', 'head', 'patch', 'trace', 'query'];

/** Whatever else stands in a text's place may be a circle of references. */
const words = (value: unknown): string => (typeof value === 'object' ? '' : String(value ?? ''));

/**
 * With the default v1, `/{version}/` becomes `/v1`. A variable without a default turns into
 * `{{version}}`, the same form as `{{baseUrl}}`. The last slash goes because the path appended to
 * this begins with one.
 */
const serverUrl = ({ url, variables }: Fields): string =>
  words(url)
    .replace(/\{([^{}]+)\}/g, (whole, name: string) => words(at(variables, name, 'default') ?? `{${whole}}`))
    .replace(/\/$/, '');

/**
 * Gives for example `limit (query, integer, required)`. A missing fact drops out instead of
 * leaving an empty place.
 */
function describeParameter({ name, in: place, required, schema, description }: Fields): string {
  const facts = [
    words(place),
    [at(schema, 'type')].flat().map(words).join(' or '),
    required === true ? 'required' : 'optional',
  ];
  return described(`${words(name)} (${facts.filter(Boolean).join(', ')})`, words(description));
}

/** Where a description lists these headers, a made-up value would take the place of the body's type or the login. */
const isSetElsewhere = ({ key, value }: Row, auth?: Auth): boolean =>
  /^(accept|content-type)$/i.test(key)
    ? ['', 'string'].includes(value)
    : !!auth && /^authorization$/i.test(key);

interface Operation {
  name: string;
  method: string;
  path: string;
  item: Fields;
  operation: unknown;
}

/**
 * A parameter with `content` is serialized by its media type, so a record becomes JSON here,
 * before a style could split it.
 */
function parameterValue(parameter: Fields): unknown {
  const [, media] = entriesOf(parameter.content)[0] ?? [];
  if (!media) return exampleOf(parameter);
  const value = exampleOf(fieldsOf(media));
  return typeof value === 'string' ? value : JSON.stringify(value);
}

function readOperation(
  api: Fields,
  { auth, rows: credentials, notes }: Security,
  { name, method, path, item, operation }: Operation,
): SourceRequest {
  if (!isFields(operation)) throw new Error('It is no operation.');
  const given = [...recordsOf(item.parameters), ...recordsOf(operation.parameters)];
  // The later entry wins, so an operation's `query limit` replaces that of its path, while a
  // `header limit` stays beside it.
  const own = [...new Map(given.map((one) => [`${words(one.in)} ${words(one.name)}`, one])).values()];
  const { parameters, requestBody } = api.swagger
    ? swaggerInput(own, operation.consumes ?? api.consumes)
    : { parameters: own, requestBody: operation.requestBody };
  // An example that can't be made costs its own value and leaves a note, and the rest of the
  // request is still built. readSecurity makes the `notes` array anew for each call, so what is
  // added stays with this request.
  const attempt = <Value>(what: string, make: () => Value): Value | undefined => {
    try {
      return make();
    } catch (failure) {
      return void notes.push(`No example could be made for ${what}: ${messageOf(failure)}`);
    }
  };
  const valueFor = (parameter: Fields) => attempt(words(parameter.name), () => parameterValue(parameter));
  const rowsIn = (place: string): Row[] => [
    ...parameters
      .filter((parameter) => parameter.in === place)
      .flatMap((parameter) => {
        const [key, value] = [words(parameter.name), valueFor(parameter)];
        const rows =
          place === 'header'
            ? [{ key, value: headerValue(value, parameter) }].filter((row) => !isSetElsewhere(row, auth))
            : formStyleRows(key, value, parameter);
        // Optional parameters are kept but switched off. The credentials that follow don't get
        // this mark.
        return rows.map((row) => ({ ...row, isOff: parameter.required !== true }));
      }),
    ...credentials.filter((row) => row.place === place),
  ];

  const pathValues: Row[] = [];
  // pathTemplate fills `pathValues` during the replacement. A name in the path that no parameter
  // declares goes through as an empty parameter.
  const template = path.replace(/\{([^{}]+)\}/g, (_, key: string) => {
    const parameter = parameters.find((one) => one.in === 'path' && one.name === key) ?? {};
    return pathTemplate(key, valueFor(parameter), parameter, pathValues);
  });
  // An operation's own servers come before those of its path, and the first one counts.
  const [server] = [...recordsOf(operation.servers), ...recordsOf(item.servers)];
  const responses = entriesOf(operation.responses).filter(([status]) => !status.startsWith('x-'));
  notes.push(
    ...noteIf(operation.callbacks, 'Its callbacks were left out.'),
    ...noteIf(
      server && !serverUrl(server).includes('//'),
      'Its own server has no host. Complete the address.',
    ),
  );
  // Without a server of its own, the address begins with `{{baseUrl}}`. `add` looks for exactly
  // this beginning, so the two must change together.
  return {
    name,
    description: [operation.description ?? item.description, at(requestBody, 'description')]
      .map(words)
      .join('\n\n'),
    method: method.toUpperCase(),
    url: (server ? serverUrl(server) : '{{baseUrl}}') + template,
    pathValues,
    query: rowsIn('query'),
    headers: rowsIn('header'),
    cookies: rowsIn('cookie'),
    auth,
    body: attempt('the body', () => readRequestBody(requestBody)),
    lists: [
      { title: 'Parameters', entries: parameters.map(describeParameter) },
      {
        title: 'Responses',
        entries: responses.map(([status, response]) =>
          described(`Status ${status}`, words(at(response, 'description'))),
        ),
      },
    ],
    notes,
  };
}

/**
 * The known methods of a path come first, then its `additionalOperations`, whose keys are taken as
 * methods unchecked. Without a summary or an operationId, the name is made up as `GET /pets`.
 */
function operationsOf(api: Fields, notes: string[]): Operation[] {
  return entriesOf(api.paths).flatMap(([path, item]) => {
    if (path.startsWith('x-')) return [];
    if (!isFields(item)) notes.push(`The path ${path} was left out: it can't be read.`);
    const known = entriesOf(item).filter(([method]) => methods.includes(method));
    return [...known, ...entriesOf(at(item, 'additionalOperations'))].map(([method, operation]) => {
      const name = words(at(operation, 'summary')) || words(at(operation, 'operationId'));
      return {
        name: name || `${method.toUpperCase()} ${path}`,
        method,
        path,
        item: fieldsOf(item),
        operation,
      };
    });
  });
}

/** Reads a description whose references have been resolved. */
export function readOpenApi(api: Fields, referenceNotes: string[]): Collection {
  const notes = [...referenceNotes];
  const title = words(at(api.info, 'title'));
  const schemes = new Map(
    entriesOf(api.securityDefinitions ?? at(api.components, 'securitySchemes')).map(([name, scheme]) => [
      name,
      api.swagger ? swaggerScheme(fieldsOf(scheme)) : fieldsOf(scheme),
    ]),
  );
  const items: Folder['items'] = [];
  const folders = new Map<string, Folder>();
  const credentials = new Set<string>();
  // Folder and variables are recorded after readOperation has returned, so an operation that
  // throws leaves neither behind.
  const add = (operation: Operation) => {
    const security = readSecurity(title, at(operation.operation, 'security') ?? api.security, schemes);
    const request = readOperation(api, security, operation);
    // An OAuth token address such as `{{baseUrl}}/token` is among these texts, so baseUrl can get
    // in here as well as by the request's address.
    const texts = [...Object.values(security.auth?.fields ?? {}), ...security.rows.map(({ value }) => value)];
    for (const name of referenceNames(texts.join(' '))) credentials.add(name);
    if (request.url.startsWith('{{baseUrl}}')) credentials.add('baseUrl');
    const tag = words(listOf(at(operation.operation, 'tags'))[0]);
    // A folder is made at its tag's first request, so a tag without requests leaves no empty
    // folder, and folders stand in the order of first use.
    if (tag && !folders.has(tag)) {
      const description = words(recordsOf(api.tags).find(({ name }) => name === tag)?.description);
      const folder = { name: tag, description, items: [] };
      folders.set(tag, folder);
      items.push(folder);
    }
    (folders.get(tag)?.items ?? items).push(request);
    return request;
  };
  // Must come before the servers are chosen, since `add` fills `credentials`.
  readItems(operationsOf(api, notes), notes, add);

  // The `delete` below tells whether anything referred to baseUrl and also takes the name out, so
  // that it isn't declared as a private variable. If it was used but no server is listed, an empty
  // one yields the environment `Server` with an empty address.
  const listed = api.swagger ? swaggerServers(api) : recordsOf(api.servers);
  // Every operation may have a server of its own.
  const servers = credentials.delete('baseUrl') ? (listed.length ? listed : [{}]) : [];
  const environments = servers.map((server: Fields) => ({
    name: words(server.name ?? server.description) || serverUrl(server) || 'Server',
    variables: [{ key: 'baseUrl', value: serverUrl(server) }],
  }));
  notes.push(
    ...noteIf(
      environments.some(({ variables: [baseUrl] }) => !baseUrl?.value.includes('//')),
      'A server has no host. Complete the variable baseUrl in its environment.',
    ),
    ...noteIf(credentials.size, `Give these private variables their values: ${[...credentials].join(', ')}.`),
    ...entriesOf(api.webhooks ?? api['x-webhooks']).map(([name]) => `The webhook "${name}" was left out.`),
  );
  return {
    name: title,
    description: words(at(api.info, 'description')),
    isUnordered: true,
    variables: [...credentials].map((key) => ({ key, value: '', isSecret: true })),
    items,
    environments,
    notes,
  };
}
