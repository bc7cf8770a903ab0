// The JSON export and the YAML one hold the same things, under other names and in other places.
import type { Body, Collection, Folder, Item, Row, SourceRequest } from '../Collection';
import { noAuth, readAuth } from './readAuth';
import { readBrunoAssertions } from './readBrunoAssertions';
import {
  at,
  decodedRow,
  type Fields,
  fieldsOf,
  formRows,
  graphqlBody,
  isFields,
  listOf,
  lookUp,
  nestedRows,
  noteIf,
  parameterLists,
  proseOf,
  readItems,
  recordsOf,
  rowOf,
  rowsOf,
  savedResponses,
  scriptsOf,
  sortedBy,
  textOf,
  withPathValues,
} from './values';

/**
 * A mode in this table makes the body a text of that content type; `readBody` tests other modes by
 * their names.
 */
const textTypes: Record<string, string> = {
  json: 'application/json',
  xml: 'application/xml',
  text: 'text/plain',
  sparql: 'application/sparql-query',
};

/**
 * The value inside `info` wins over one on the item itself.
 */
const infoOf = (item: unknown, key: string) => at(item, 'info', key) ?? at(item, key);

/** A value, or the chosen one of a list of them. */
const chosen = (value: unknown): unknown =>
  Array.isArray(value) ? (value.find((one) => at(one, 'selected') === true) ?? value[0]) : value;

/**
 * One variable can give several rows: its own, then one for each nested value, with keys that
 * begin with the variable's name and a dot.
 */
function readVariables(variables: unknown): Row[] {
  return recordsOf(variables).flatMap((variable) => {
    const value = at(variable.value, 'data') ?? variable.value;
    const row = rowOf({ ...variable, value });
    if (at(variable.value, 'type') !== 'object' && !isFields(value)) return row;
    try {
      // `inner` is spread last, so its key and value replace the outer ones while the rest of the
      // row, such as `isOff`, carries over.
      return [
        row,
        ...nestedRows(JSON.parse(row.value), `${row.key}.`).map((inner) => ({ ...row, ...inner })),
      ];
    } catch {
      // A value that isn't valid JSON still keeps its own row.
      return row;
    }
  });
}

/**
 * `auth` is either a bare word such as `inherit` or an object that names its kind in `mode` or
 * `type`.
 */
function readOwnAuth(auth: unknown, notes: string[]) {
  if (!isFields(auth)) return readAuth(textOf(auth), {}, notes);
  const type = textOf(auth.mode ?? auth.type);
  // Later spreads win: the block named after the type overrides the outer fields, and a `username`
  // in `resourceOwner` overrides one in `credentials`.
  const values = {
    ...auth,
    ...fieldsOf(at(auth, type)),
    ...fieldsOf(auth.credentials),
    ...fieldsOf(auth.resourceOwner),
  };
  return readAuth(type, values, notes);
}

/** The body that is chosen, the kind of which is its `mode`. */
function chosenBody(given: unknown): Fields {
  // `given` may be a list of variants that each wrap a `body`; without such a wrapper it is the
  // body itself.
  const body = fieldsOf(at(chosen(given), 'body') ?? given);
  const mode = textOf(body.mode ?? body.type);
  // The content lies in `data` or under the name of the mode: `{ mode: 'json', json: '[1]' }` gets
  // `[1]` as its `data`.
  return { ...body, mode, data: body.data ?? at(body, mode) };
}

/**
 * Reads what requests and folders have in common. `own` is the part that holds their settings,
 * while `item` still supplies the name and the fallbacks for the description. Callers go on
 * pushing to the returned `notes`.
 */
function readItem(item: Fields, own: Fields): Item & { notes: string[] } {
  const notes = noteIf(
    listOf(at(own.vars, 'res') ?? own.actions).length,
    'The variables that are set from the response were left out.',
  );
  return {
    name: textOf(infoOf(item, 'name')),
    description: proseOf(own.docs ?? item.docs ?? at(item.root, 'docs')),
    headers: rowsOf(own.headers ?? own.metadata),
    lists: parameterLists({
      path: recordsOf(own.params).filter(({ type }) => type === 'path'),
      query: recordsOf(own.params).filter(({ type }) => type !== 'path'),
      header: own.headers ?? own.metadata,
      form: chosenBody(own.body).data,
      variable: at(own.vars, 'req') ?? own.variables,
    }),
    auth: readOwnAuth(own.auth, notes),
    variables: readVariables(at(own.vars, 'req') ?? own.variables),
    scripts: Array.isArray(own.scripts)
      ? recordsOf(own.scripts).map(({ type, code }) => ({ when: textOf(type), code: textOf(code) }))
      : scriptsOf({
          'Before the request': at(own.script, 'req'),
          'After the response': at(own.script, 'res'),
          Tests: own.tests,
        }),
    notes,
  };
}

function readBody(given: unknown, notes: string[]): Body | undefined {
  const { data, ...body } = chosenBody(given);
  const mode = textOf(body.mode);
  const contentType = lookUp(textTypes, mode);
  if (contentType) return { kind: 'text', text: textOf(data), contentType };
  if (/^form/.test(mode)) return { kind: 'form', rows: rowsOf(data) };
  if (/^multipart/.test(mode)) return { kind: 'multipart', rows: formRows(data, 'value', notes) };
  if (mode === 'file') {
    const file = fieldsOf(chosen(data));
    return { kind: 'file', path: textOf(file.filePath), contentType: textOf(file.contentType) };
  }
  // A body that has a `query` counts as GraphQL even when no mode says so. Anything else that gets
  // here is no body.
  if (mode !== 'graphql' && body.query === undefined) return undefined;
  return graphqlBody(fieldsOf(data ?? body));
}

/**
 * Accepts one message or a list of them, as plain texts or wrapped: `'hi'`, `{ content: 'hi' }`
 * and `{ content: { data: 'hi' } }` all come out as `hi`.
 */
const messagesOf = (own: Fields, key: string): string[] =>
  [at(own.body, key) ?? own.message ?? []].flat().map((entry) => {
    const message = at(entry, 'content') ?? at(entry, 'message') ?? entry;
    return textOf(at(message, 'data') ?? message);
  });

function readRequest(item: Fields): SourceRequest {
  const type = textOf(infoOf(item, 'type'));
  // The request lies under `request` or under a key named like the item's type. If neither holds
  // an object, the error below reports the item.
  const given = item.request ?? at(item, type);
  if (!isFields(given)) throw new Error('It is neither a request nor a folder.');
  // `runtime` is spread last, so its fields replace those of the same name in the request.
  const own = { ...given, ...fieldsOf(item.runtime) };
  const shared = readItem(item, own);
  shared.notes.push(...savedResponses(item.examples));
  const parameters = (isPath: boolean) =>
    recordsOf(own.params)
      .filter(({ type }) => (type === 'path') === isPath)
      .map(rowOf);
  // A request without `auth` gets `noAuth` here, not an inherited one. In the query, switched-off
  // rows stay, and others stay only if the address has no `?`: for `/a?x=1` with `x` on and `y`
  // off, only `y` is listed.
  const request: SourceRequest = {
    ...shared,
    ...withPathValues(textOf(own.url), parameters(true)),
    auth: own.auth === undefined ? noAuth : shared.auth,
    method: textOf(own.method),
    // Those that are switched on stand in the address already.
    query: parameters(false)
      .filter(({ isOff }) => isOff || !textOf(own.url).includes('?'))
      .map(decodedRow),
    followsRedirects: at(item.settings, 'followRedirects') !== false,
    assertions: readBrunoAssertions(own.assertions, shared.notes),
  };
  if (/^(ws|websocket)/.test(type))
    return { ...request, protocol: 'websocket', messages: messagesOf(own, 'ws') };
  if (!type.startsWith('grpc')) return { ...request, body: readBody(own.body, shared.notes) };
  // The first message becomes the text of the body and the rest stay in `messages`: of a, b and c,
  // b and c remain there. Without any message the text is empty.
  const [text = '', ...messages] = messagesOf(own, 'grpc');
  // `bidi-streaming` becomes `bidirectional-streaming` and then `bidirectional_streaming`;
  // `client-streaming` becomes `client_streaming`. The first replacement needs the hyphen, so it
  // has to come before the second.
  const callType = textOf(own.methodType).replace('bidi-', 'bidirectional-').replace('-', '_');
  const protoPath = textOf(own.protoPath ?? own.protoFilePath);
  return {
    ...request,
    protocol: 'grpc',
    messages,
    body: { kind: 'grpc', text, method: request.method, callType, protoPath },
  };
}

/**
 * Serves the root of the collection as well as the folders in it, and calls itself for nested ones
 * through `read`. The settings come from `root.request`, else from `request`.
 */
function readFolder(folder: Fields): Folder {
  const shared = readItem(folder, fieldsOf(at(folder.root, 'request') ?? folder.request));
  const isFolder = (item: unknown) => infoOf(item, 'type') === 'folder';
  // This order has to be made before the one that puts folders first, which should only part the
  // two groups and leave `seq` to rule within each.
  const entries = sortedBy(listOf(folder.items), (item) => infoOf(item, 'seq'));
  const read = (item: unknown) => (isFolder(item) ? readFolder : readRequest)(fieldsOf(item));
  // Folders run before the requests beside them.
  const ordered = sortedBy(entries, (item) => !isFolder(item));
  return { ...shared, items: readItems(ordered, shared.notes, read) };
}

export function readBruno(source: Fields): Collection {
  const environments = recordsOf(source.environments ?? at(source.config, 'environments'));
  const folder = readFolder(source);
  const config = fieldsOf(source.brunoConfig ?? source.config);
  const certificates = at(config.clientCertificates, 'certs') ?? config.clientCertificates;
  const { proxy } = config;
  // `notes` replaces the list that came with `...folder`, so the folder's own notes are put in
  // again first.
  return {
    ...folder,
    notes: [
      ...(folder.notes ?? []),
      ...noteIf(listOf(certificates).length, 'Its client certificates were left out.'),
      ...noteIf(at(proxy, 'enabled') === true, 'Its proxy was left out.'),
    ],
    environments: environments.map(({ name, variables }) => ({
      name: textOf(name),
      variables: readVariables(variables),
    })),
  };
}
