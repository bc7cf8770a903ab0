import { splitAtFirst } from '@pelmor/sdk';
import type { Body, Collection, Folder, Item, Row, SourceRequest } from '../Collection';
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
  lookUp,
  noteIf,
  parameterLists,
  proseOf,
  readItems,
  recordsOf,
  rowOf,
  rowsOf,
  savedResponses,
  textOf,
  withPathValues,
} from './values';

const rawTypes: Record<string, string> = {
  json: 'application/json',
  xml: 'application/xml',
  html: 'text/html',
  javascript: 'application/javascript',
};

/** In version 2.0 a variable may have its name as `id`. */
const withKeys = (list: unknown) => recordsOf(list).map((variable) => ({ key: variable.id, ...variable }));
const variablesOf = (list: unknown) => rowsOf(withKeys(list));

function readItem(item: Fields, own: Fields): Item & { notes: string[] } {
  const notes: string[] = [];
  const type = textOf(at(own.auth, 'type'));
  const given = at(own.auth, type);
  const values = isFields(given)
    ? given
    : Object.fromEntries(recordsOf(given).map(({ key, value }) => [key, value]));
  const follows = at(item.protocolProfileBehavior, 'followRedirects');
  return {
    name: textOf(item.name),
    description: proseOf(own.description ?? item.description),
    auth: readAuth(type, values, notes),
    variables: variablesOf(item.variable),
    lists: parameterLists({ variable: withKeys(item.variable) }),
    followsRedirects: typeof follows === 'boolean' ? follows : undefined,
    scripts: recordsOf(item.event).map(({ listen, script }) => ({
      when: listen === 'prerequest' ? 'Before the request' : 'After the response',
      code: [at(script, 'exec')].flat().map(textOf).join('\n'),
    })),
    notes,
  };
}

function readUrl(url: unknown): Pick<SourceRequest, 'url' | 'pathValues' | 'query'> {
  if (!isFields(url)) return withPathValues(textOf(url), []);
  const joined = (parts: unknown, separator: string) =>
    [parts]
      .flat()
      .map((part) => textOf(isFields(part) ? part.value : part))
      .join(separator);
  const part = (before: string, value: unknown, after = '') => (value ? before + textOf(value) + after : '');
  const fromParts =
    part('', url.protocol, '://') +
    joined(url.host, '.') +
    part(':', url.port) +
    part('/', joined(url.path, '/').replace(/^\//, ''));
  const [path, rawQuery] = splitAtFirst(textOf(url.raw) || fromParts, '?');
  const entries = recordsOf(url.query);
  const inQuery = (text: unknown) => textOf(text).replace(/[&#]/g, encodeURIComponent);
  const pairs = entries
    .filter(({ disabled }) => disabled !== true)
    .map(
      ({ key, value }) => inQuery(key) + (value === null || value === undefined ? '' : `=${inQuery(value)}`),
    );
  return {
    ...withPathValues(
      path + part('?', entries.length ? pairs.join('&') : rawQuery),
      variablesOf(url.variable),
    ),
    query: entries
      .map(rowOf)
      .filter(({ isOff }) => isOff)
      .map(decodedRow),
  };
}

function readBody(body: Fields, notes: string[]): Body | undefined {
  if (body.disabled === true) return void notes.push('The body was switched off, and was left out.');
  switch (body.mode) {
    case 'raw': {
      const contentType = lookUp(rawTypes, textOf(at(body.options, 'raw', 'language'))) ?? 'text/plain';
      return { kind: 'text', text: textOf(body.raw), contentType };
    }
    case 'urlencoded':
      return { kind: 'form', rows: rowsOf(body.urlencoded) };
    case 'formdata':
      return { kind: 'multipart', rows: formRows(body.formdata, 'src', notes) };
    case 'file':
      return { kind: 'file', path: textOf(at(body.file, 'src')), contentType: '' };
    case 'graphql':
      return graphqlBody(fieldsOf(body.graphql));
    default:
      return undefined;
  }
}

function readHeaders(headers: unknown): Row[] {
  if (typeof headers !== 'string') return rowsOf(headers);
  return headers.split(/\r?\n/).map((line) => {
    const [key, value = ''] = splitAtFirst(line, ':');
    return { key, value };
  });
}

function readRequest(item: Fields): SourceRequest {
  const request = typeof item.request === 'string' ? { url: item.request } : item.request;
  if (!isFields(request)) throw new Error('It is neither a request nor a folder.');
  const shared = readItem(item, request);
  shared.notes.push(
    ...savedResponses(item.response),
    ...noteIf(request.proxy || request.certificate, 'Its proxy or client certificate was left out.'),
  );
  return {
    ...shared,
    ...readUrl(request.url),
    method: textOf(request.method),
    headers: readHeaders(request.header),
    lists: parameterLists({
      path: withKeys(at(request.url, 'variable')),
      query: at(request.url, 'query'),
      header: request.header,
      form: at(request.body, textOf(at(request.body, 'mode'))),
      variable: withKeys(item.variable),
    }),
    body: readBody(fieldsOf(request.body), shared.notes),
  };
}

function readFolder(folder: Fields): Folder {
  const shared = readItem(folder, folder);
  const read = (item: unknown) =>
    (Array.isArray(at(item, 'item')) ? readFolder : readRequest)(fieldsOf(item));
  return { ...shared, items: readItems(listOf(folder.item), shared.notes, read) };
}

export function readPostman(source: Fields): Collection {
  const { name, description } = fieldsOf(source.info);
  return { ...readFolder({ ...source, name, description }), environments: [] };
}

export const readPostmanEnvironment = ({ name, values }: Fields): Collection => ({
  name: textOf(name),
  notes: noteIf(
    recordsOf(values).some(({ description }) => proseOf(description)),
    'The descriptions of its variables were left out.',
  ),
  variables: rowsOf(values),
  isEnvironment: true,
  items: [],
  environments: [],
});
