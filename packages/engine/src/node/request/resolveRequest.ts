import type { KeyValueRow, McpRequest, RequestAuth, RequestState } from '@pelmor/contract';
import { valueToText } from '../../capture/valueToText';
import { isCredentialHeader } from '../../credentialHeaders';
import { readLiteral } from '../../variables/literalText';
import {
  assertRequestResolved,
  type ReplaceVariables,
  resolveRequestRow,
  UnresolvedVariablesError,
} from '../../variables/unresolvedVariables';
import type { HeaderRecord } from '../http/headers';
import { fillBody } from './fillBody';

export interface ResolvedRequest {
  url: string;
  headers: HeaderRecord;
  body: string;
  /** The rows of a form. */
  fields: KeyValueRow[];
  /** The path of the file that is the body. */
  file: string;
  auth?: RequestAuth;
  mcp?: McpRequest;
  /** The names of the rows that hold credentials by their kind, not by their name. */
  credentialNames: string[];
}

const knownScheme = /^(https?|wss?|grpcs?):\/\//i;
const sessionProtocols: readonly unknown[] = ['ws', 'wss', 'grpc', 'grpcs'];

export const multipart = 'multipart/form-data';
export const urlEncoded = 'application/x-www-form-urlencoded';

/** Fills every variable of a request's own texts, and fails with the names of all that have no value. */
export async function resolveRequest(
  state: RequestState,
  replace: ReplaceVariables,
): Promise<ResolvedRequest> {
  if (!state.url?.trim()) throw new Error('The request has no URL.');
  const unresolved: string[] = [];
  const note = (error: unknown) => {
    if (!(error instanceof UnresolvedVariablesError)) throw error;
    unresolved.push(...error.unresolved.map((name) => `{{${name}}}`));
    return undefined;
  };
  const resolveRows = (rows?: readonly KeyValueRow[]) => fillRows(rows, replace, note);

  const headers: HeaderRecord = {};
  const headerRows = await resolveRows([...(state.headers ?? []), ...grpcMetadataRows(state)]);
  for (const { key, value } of headerRows) headers[key] = value;
  mergeCookies(headers, await resolveRows(state.cookies));
  const queryRows = await resolveRows(state.queryParams);
  const url = await fillAddress(state, replace, queryRows, await resolveRows(state.pathParams));
  const body = await fillBody(valueToText(state.body ?? ''), { ...state, headers: headerRows }, replace);
  const fields = await resolveRows(fieldsOf(state));
  const file = typeof state.binary === 'string' ? await replace(state.binary) : '';
  const auth = state.auth && (await fillAuth(state.auth, replace).catch(note));
  const mcp =
    state.protocolType === 'mcp'
      ? ((await fillTexts(state.mcp, replace, unresolved)) as McpRequest)
      : undefined;
  assertRequestResolved(url, headers, body, [file, ...unresolved]);
  // `new URL` would take the first part of the path for the host.
  if (/^\w+:\/\/([/?#]|$)/.test(url))
    throw new Error(`The URL "${readLiteral(url)}" names no host. Is a variable at its start empty?`);
  return {
    url: readLiteral(url),
    // A token that was read from a text often ends with its line break, which a header can't hold.
    headers: Object.fromEntries(
      Object.entries(headers).map((header) => header.map((text) => readLiteral(text).trim())),
    ),
    body: readLiteral(body),
    fields,
    file: readLiteral(file),
    auth,
    mcp,
    credentialNames: [...headerRows, ...queryRows]
      .filter(({ key, isCredential }) => isCredential && !isCredentialHeader(key))
      .map(({ key }) => readLiteral(key)),
  };
}

/** The rows that are sent, with their variables filled. `onFailure` may give what stands for one that can't be filled. */
export async function fillRows(
  rows: readonly KeyValueRow[] = [],
  replace: ReplaceVariables,
  onFailure: (error: unknown, row: KeyValueRow) => KeyValueRow | undefined,
): Promise<KeyValueRow[]> {
  const filled = [];
  for (const row of rows) {
    const texts = await resolveRequestRow(row, replace).catch((error) => onFailure(error, row));
    if (texts?.key) filled.push({ ...row, ...texts });
  }
  return filled;
}

/** The address with its parameters, whose rows are filled. */
export async function fillAddress(
  { url: text, protocolType }: RequestState,
  replace: ReplaceVariables,
  queryRows: readonly KeyValueRow[],
  pathRows: readonly KeyValueRow[],
): Promise<string> {
  let url = addQuery(await replace(text.trim()), queryRows);
  for (const { key, value } of pathRows) url = fillSegment(url, key, value);
  // A base address is often kept with http, which would make a plain request of a WebSocket or gRPC one.
  if (sessionProtocols.includes(protocolType))
    url = url.replace(/^http(?=s?:\/\/)/i, protocolType?.startsWith('ws') ? 'ws' : 'grpc');
  if (knownScheme.test(url)) return url;
  const scheme = /^[a-z][a-z\d+.-]*:\/\//i.exec(url)?.[0];
  if (scheme) throw new Error(`Requests can't be sent to ${scheme} addresses.`);
  return `${sessionProtocols.includes(protocolType) ? protocolType : 'http'}://${url.replace(/^\/\//, '')}`;
}

/** Those of a form, unless a file goes out in its place. */
const fieldsOf = ({ binary, bodyParams, contentType }: RequestState) =>
  (contentType === multipart || contentType === urlEncoded) &&
  !(Array.isArray(binary) ? binary.length : binary)
    ? bodyParams
    : [];

/** What a URL-encoded form sends of its filled rows. */
export const urlEncodedFields = (rows: readonly KeyValueRow[]) =>
  rows
    .filter(({ type }) => type !== 'file')
    .map(({ key, value }): [string, string] => [readLiteral(key), readLiteral(value)]);

const fillAuth = async (auth: RequestAuth, replace: ReplaceVariables) =>
  (await import('../../authentication/authorizeRequest')).fillCredentials(auth, replace);

/** Fills the variables of every text in a value, at any depth, and notes the texts that hold one without a value. */
async function fillTexts(value: unknown, replace: ReplaceVariables, unresolved: string[]): Promise<unknown> {
  if (typeof value === 'string') {
    const text = await replace(value);
    unresolved.push(text);
    return readLiteral(text);
  }
  const fillItem = (item: unknown) => fillTexts(item, replace, unresolved);
  if (Array.isArray(value)) return Promise.all(value.map(fillItem));
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).map(async ([name, item]) => [name, await fillItem(item)]);
  return Object.fromEntries(await Promise.all(entries));
}

const grpcMetadataRows = ({ grpc }: RequestState): KeyValueRow[] =>
  Object.entries(grpc?.metadata ?? {})
    .filter(([, value]) => value !== null && value !== undefined)
    .map(([key, value]) => ({ key, value }));

function mergeCookies(headers: HeaderRecord, cookies: readonly KeyValueRow[]): void {
  if (cookies.length === 0) return;
  const name = Object.keys(headers).find((key) => key.toLowerCase() === 'cookie') ?? 'Cookie';
  const pairs = cookies.map(({ key, value }) => `${key}=${value}`);
  headers[name] = [headers[name], ...pairs].filter(Boolean).join('; ');
}

const encode = (text: string) => encodeURIComponent(readLiteral(text));

function addQuery(url: string, rows: readonly KeyValueRow[]): string {
  if (rows.length === 0) return url;
  const end = url.includes('#') ? url.indexOf('#') : url.length;
  const query = rows.map(({ key, value }) => `${encode(key)}=${encode(value)}`).join('&');
  const target = url.slice(0, end);
  return `${target}${target.includes('?') ? '&' : '?'}${query}${url.slice(end)}`;
}

/** Fills the first `{key}` of the URL; the braces of a `{{key}}` belong to a variable. */
function fillSegment(url: string, key: string, value: string): string {
  const name = key.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  return url.replace(new RegExp(`(?<!\\{)\\{${name}\\}(?!\\})`), (place, at: number) => {
    const [before, after] = [url.slice(0, at), url.slice(at + place.length)];
    const segment = `${before.split(/[/\\]/).at(-1)}${encode(value)}${after.split(/[/\\?#]/)[0]}`;
    // `URL` resolves these, encoded or not, and the request would go to another address than the one shown.
    if (!/[?#]/.test(before) && /^(\.|%2e){1,2}$/i.test(segment))
      throw new Error(
        `The path parameter "${readLiteral(key)}" makes its segment "${segment}", which would send the request to another address. Give it another value.`,
      );
    return encode(value);
  });
}
