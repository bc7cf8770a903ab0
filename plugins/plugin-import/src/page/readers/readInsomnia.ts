import type { Body, Collection, Environment, Folder, Item, SourceRequest } from '../Collection';
import { readAuth } from './readAuth';
import {
  at,
  decodedRow,
  type Fields,
  fieldsOf,
  formRows,
  graphqlBody,
  isFields,
  listOf,
  nestedRows,
  noteIf,
  parameterLists,
  readItems,
  recordsOf,
  rowsOf,
  scriptsOf,
  sortedBy,
  textOf,
  withPathValues,
} from './values';

/** By id. Only version 4 holds them. */
type Protos = Map<unknown, { path: string; text: string }>;

// Version 5 has the fields of version 4, in a tree and partly below `meta`, `settings` and `scripts`.
const metaOf = (node: Fields, key: string) => node[key] ?? at(node.meta, key);
const inOrder = (nodes: unknown) =>
  sortedBy(listOf(nodes), (node) => at(node, 'metaSortKey') ?? at(node, 'meta', 'sortKey'));

function readItem(node: Fields): Item & { notes: string[] } {
  const notes: string[] = [];
  const authentication = fieldsOf(node.authentication);
  return {
    name: textOf(node.name),
    description: textOf(metaOf(node, 'description')),
    headers: rowsOf(node.headers ?? node.metadata),
    lists: parameterLists({
      path: node.pathParameters,
      query: node.parameters,
      header: node.headers ?? node.metadata,
      form: at(node.body, 'params'),
    }),
    auth: readAuth(textOf(authentication.type), authentication, notes),
    variables: nestedRows(node.environment),
    followsRedirects: (node.settingFollowRedirects ?? at(node.settings, 'followRedirects')) !== 'off',
    scripts: scriptsOf({
      'Before the request': node.preRequestScript ?? at(node.scripts, 'preRequest'),
      'After the response': node.afterResponseScript ?? at(node.scripts, 'afterResponse'),
    }),
    notes,
  };
}

function readGraphql(text: string): Body {
  try {
    return graphqlBody(fieldsOf(JSON.parse(text)));
  } catch {
    // A reference outside quotes is JSON only once it is filled.
    return { kind: 'text', text, contentType: 'application/json' };
  }
}

function readBody({ mimeType, text, params, fileName }: Fields): Body | undefined {
  const contentType = textOf(mimeType);
  if (contentType === 'application/x-www-form-urlencoded') return { kind: 'form', rows: rowsOf(params) };
  if (contentType === 'multipart/form-data') return { kind: 'multipart', rows: formRows(params, 'fileName') };
  if (fileName !== undefined) return { kind: 'file', path: textOf(fileName), contentType };
  if (!text) return undefined;
  return contentType === 'application/graphql'
    ? readGraphql(textOf(text))
    : { kind: 'text', text: textOf(text), contentType };
}

function readCall(node: Fields, protos: Protos): Body {
  const method = textOf(node.protoMethodName);
  const proto = protos.get(node.protoFileId);
  const calls =
    proto?.text.matchAll(/\brpc\s+(\w+)\s*\(\s*(stream\s)?[^()]*\)\s*returns\s*\(\s*(stream\s)?/g) ?? [];
  const [, , sends, receives] = [...calls].find(([, name]) => method.endsWith(`/${name}`)) ?? [];
  const streaming = sends && receives ? 'bidirectional' : sends ? 'client' : receives && 'server';
  const callType = streaming ? `${streaming}_streaming` : 'unary';
  return {
    kind: 'grpc',
    text: textOf(at(node.body, 'text')),
    method,
    callType,
    protoPath: proto?.path ?? '',
  };
}

function readRequest(node: Fields, protos: Protos): SourceRequest {
  const id = textOf(node._type ?? at(node.meta, 'id'));
  if (node.url === undefined && node.method === undefined) throw new Error('It has no address.');
  if (/^(socketio|mcp)/.test(id)) throw new Error('Requests of its kind have no counterpart.');
  const protocol = /^(greq|grpc)/.test(id)
    ? 'grpc'
    : /^(ws-req|websocket)/.test(id)
      ? 'websocket'
      : undefined;
  return {
    ...readItem(node),
    id: textOf(node._id ?? at(node.meta, 'id')),
    ...withPathValues(textOf(node.url), rowsOf(node.pathParameters)),
    protocol,
    method: textOf(node.method),
    query: rowsOf(node.parameters).map(decodedRow),
    body: protocol === 'grpc' ? readCall(node, protos) : readBody(fieldsOf(node.body)),
    messages: recordsOf(node.payloads).map(({ value }) => textOf(value)),
  };
}

function readFolder(node: Fields, protos: Protos): Folder {
  const shared = readItem(node);
  const read = (entry: unknown) => {
    const child = fieldsOf(entry);
    const isFolder = 'children' in child || textOf(at(child.meta, 'id')).startsWith('fld');
    return (isFolder ? readFolder : readRequest)(child, protos);
  };
  return { ...shared, items: readItems(inOrder(node.children), shared.notes, read) };
}

function readEnvironment(node: Fields): Environment {
  const secrets = new Set(rowsOf(node.kvPairData).flatMap(({ key, isSecret }) => (isSecret ? key : [])));
  const isPrivate = metaOf(node, 'isPrivate') === true;
  return {
    name: textOf(node.name),
    variables: nestedRows(node.data).map((row) => ({
      ...row,
      isSecret: isPrivate || secrets.has(row.key) || row.key.startsWith('__insomnia_vault'),
    })),
    children: inOrder(node.subEnvironments).filter(isFields).map(readEnvironment),
  };
}

export function readInsomnia5(source: Fields, protos: Protos = new Map()): Collection {
  const folder = readFolder({ ...source, children: source.collection }, protos);
  const { variables, children = [] } = readEnvironment(fieldsOf(source.environments ?? source));
  const notes = [
    ...(folder.notes ?? []),
    ...noteIf(listOf(at(source.cookieJar, 'cookies')).length, 'The cookie jar was left out.'),
    ...noteIf(at(source.spec, 'contents'), 'The API description inside the export was left out.'),
    ...noteIf(listOf(source.testSuites).length, 'The test suites were left out.'),
    ...noteIf(listOf(source.routes).length, 'The routes of the mock server were left out.'),
  ];
  const isEnvironment = textOf(source.type).startsWith('environment.');
  return { ...folder, notes, variables, environments: children, isEnvironment, hasTags: true };
}

const requestTypes = /^(request|request_group|\w+_request)$/;

/** Version 4 is a flat list, in which each resource names its parent. */
export function readInsomnia4(source: Fields, name: string): Collection {
  const resources = recordsOf(source.resources);
  const ids = new Set(resources.map(({ _id }) => _id));
  const byParent = new Map<unknown, Fields[]>();
  for (const resource of resources) {
    const parent = resource._type !== 'workspace' && ids.has(resource.parentId) ? resource.parentId : null;
    byParent
      .set(parent, byParent.get(parent) ?? [])
      .get(parent)
      ?.push(resource);
  }
  // Each is taken once, so that ids which repeat or form a ring lead nowhere.
  const left = new Set(resources);
  const take = (parent: unknown, type: RegExp) =>
    (byParent.get(parent) ?? []).filter((child) => type.test(textOf(child._type)) && left.delete(child));

  const protos: Protos = new Map();
  const takeProtos = (parent: unknown, folder: string) => {
    for (const { _id, name, protoText } of take(parent, /^proto_(file|directory)$/)) {
      if (protoText !== undefined) protos.set(_id, { path: folder + textOf(name), text: textOf(protoText) });
      takeProtos(_id, `${folder}${textOf(name)}/`);
    }
  };
  const requestsOf = (parent: unknown): Fields[] =>
    take(parent, requestTypes).map((node) =>
      node._type === 'request_group'
        ? { ...node, children: requestsOf(node._id) }
        : { ...node, payloads: take(node._id, /^websocket_payload$/) },
    );
  const environmentsOf = (parent: unknown): Fields[] =>
    take(parent, /^environment$/).map((node) => ({ ...node, subEnvironments: environmentsOf(node._id) }));
  const readWorkspace = (workspace: Fields) => {
    const { _id: id } = workspace;
    takeProtos(id, '');
    const tree = {
      ...workspace,
      collection: requestsOf(id),
      environments: environmentsOf(id)[0] ?? {},
      cookieJar: take(id, /^cookie_jar$/)[0],
      spec: take(id, /^api_spec$/)[0],
    };
    return readInsomnia5(tree, protos);
  };

  const workspaces = take(null, /^workspace$/).map(readWorkspace);
  const loose = readWorkspace({ _id: null, name });
  if (loose.items.length > 0 || workspaces.length === 0) workspaces.push(loose);
  const collection =
    workspaces.length === 1 && workspaces[0] ? workspaces[0] : joinWorkspaces(workspaces, name);
  const types = new Set([...left].map(({ _type }) => textOf(_type)));
  return {
    ...collection,
    notes: [
      ...(collection.notes ?? []),
      ...[...types].map((type) => `Resources of the type "${type}" were left out.`),
    ],
    protoFiles: new Map([...protos.values()].map(({ path, text }) => [path, text])),
  };
}

const joinWorkspaces = (workspaces: Collection[], name: string): Collection => ({
  name,
  hasTags: true,
  items: workspaces.map((workspace) => ({ ...workspace, variables: [] })),
  environments: workspaces.map(({ name, variables = [], environments }) => ({
    name,
    variables,
    children: environments,
  })),
});
