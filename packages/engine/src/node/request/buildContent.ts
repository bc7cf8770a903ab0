import type { RequestState } from '@pelmor/contract';
import { getHeader } from '../../request/getHeader';
import { readLiteral } from '../../variables/literalText';
import type { RequestContent } from '../http/exchange';
import { deleteHeader, type HeaderRecord, hasHeader } from '../http/headers';
import { mimeTypeForPath } from './mimeTypeForPath';
import { type FormPart, multipartContent } from './multipartContent';
import { multipart, type ResolvedRequest, urlEncoded, urlEncodedFields } from './resolveRequest';
import type { SendSecureAdapter } from './sendTypes';

type FileAdapter = Pick<SendSecureAdapter, 'readFile'>;

export interface BuiltContent {
  content?: RequestContent;
  /** What a reader is shown of it. */
  summary: string | null;
  summaryType: string | null;
}

export const lastSegment = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

/** The body to send; its content type is added to the headers. */
export async function buildContent(
  state: RequestState,
  method: string,
  resolved: ResolvedRequest,
  adapter: FileAdapter,
): Promise<BuiltContent> {
  const { headers, body } = resolved;
  const {
    content,
    summary = null,
    summaryType = null,
  } = await chooseContent(state, method, resolved, adapter);
  if (!body) return { content, summary, summaryType };
  return {
    content,
    summary: body,
    summaryType: state.contentType || getHeader(headers, 'Content-Type') || null,
  };
}

async function chooseContent(
  state: RequestState,
  method: string,
  { headers, body, fields, file }: ResolvedRequest,
  adapter: FileAdapter,
): Promise<Partial<BuiltContent>> {
  const { binary, bodyParams, contentType } = state;
  if (Array.isArray(binary) && binary.length > 0) return sendFiles(binary, headers, adapter);
  if (typeof binary === 'string' && binary) return sendFile(file, headers, adapter);
  if (binary instanceof Uint8Array) return { content: binary };
  if (binary instanceof ArrayBuffer) return { content: new Uint8Array(binary) };
  if (bodyParams?.length) {
    if (contentType === multipart) return sendForm(fields, headers, adapter);
    if (contentType === urlEncoded) return sendUrlEncoded(fields, headers);
    return {};
  }
  if (method === 'GET' || !body) return {};
  if (contentType) setContentType(headers, contentType);
  return { content: Buffer.from(body) };
}

function setContentType(headers: HeaderRecord, contentType: string): void {
  if (!hasHeader(headers, 'Content-Type')) headers['Content-Type'] = contentType;
}

function open(path: string, adapter: FileAdapter, kind: string) {
  if (!adapter.readFile) throw new Error(`${kind} requires adapter.readFile`);
  return adapter.readFile(path);
}

async function sendFile(
  path: string,
  headers: HeaderRecord,
  adapter: FileAdapter,
): Promise<Partial<BuiltContent>> {
  const content = await open(path, adapter, 'Binary file upload');
  setContentType(headers, await mimeTypeForPath(path));
  return { content };
}

async function sendFiles(
  paths: readonly string[],
  headers: HeaderRecord,
  adapter: FileAdapter,
): Promise<Partial<BuiltContent>> {
  const parts: FormPart[] = [];
  for (const path of paths) parts.push(await filePart(lastSegment(path), path, adapter));
  return { content: multipartBody(parts, headers) };
}

async function sendForm(
  rows: ResolvedRequest['fields'],
  headers: HeaderRecord,
  adapter: FileAdapter,
): Promise<Partial<BuiltContent>> {
  const parts: FormPart[] = [];
  const summary: string[] = [];
  for (const row of rows) {
    const name = readLiteral(row.key);
    const value = readLiteral(row.value);
    if (row.type !== 'file') {
      parts.push({ name, value });
      summary.push(`${name}: ${value}`);
    } else if (value) {
      parts.push(await filePart(name, value, adapter));
      summary.push(`${name}: [file] ${lastSegment(value)}`);
    }
  }
  return { content: multipartBody(parts, headers), summary: summary.join('\n'), summaryType: multipart };
}

async function filePart(name: string, path: string, adapter: FileAdapter): Promise<FormPart> {
  const file = await open(path, adapter, 'Multipart file upload');
  return { name, fileName: lastSegment(path), contentType: await mimeTypeForPath(path), file };
}

function multipartBody(parts: readonly FormPart[], headers: HeaderRecord): RequestContent {
  const { content, contentType } = multipartContent(parts);
  deleteHeader(headers, 'Content-Type');
  headers['Content-Type'] = contentType;
  return content;
}

function sendUrlEncoded(rows: ResolvedRequest['fields'], headers: HeaderRecord): Partial<BuiltContent> {
  const fields = urlEncodedFields(rows);
  setContentType(headers, urlEncoded);
  return {
    content: Buffer.from(new URLSearchParams(fields).toString()),
    summary: fields.map(([key, value]) => `${key}=${value}`).join('&'),
    summaryType: urlEncoded,
  };
}
