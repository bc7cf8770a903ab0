import type { HistoryAttachment, HistoryEntry, HistoryField, HistoryRequest } from '@pelmor/contract';
import { aroundReferences } from '@pelmor/engine';
import { encodeAroundReferences } from './encodeAroundReferences';
import { summariesOf } from './summariesOf';

const PASSWORD_OPTIONS = new Map([
  ['basic-auth', '--user'],
  ['digest-auth', '--digest --user'],
]);

/** In single quotes a shell reads nothing: the text may come from a stranger's document. */
const quote = (text: string): string => `'${text.replaceAll("'", "'\\''")}'`;

const isContentType = ({ key }: { key: string }) => key.toLowerCase() === 'content-type';
/** curl would take what follows the sign for the value, or for a file to upload. */
const fitsForm = ({ key }: HistoryField) => !key.includes('=');

function pathOf({ path, name }: Pick<HistoryAttachment, 'path' | 'name'>, project?: string | null): string {
  const written = path || name;
  if (/^([a-z]:)?[\\/]/i.test(written)) return written;
  return `${project?.replace(/[\\/]+$/, '') ?? '.'}/${written}`;
}

function isMultipart({ headers, contentType }: HistoryRequest): boolean {
  return /multipart/i.test(headers.find(isContentType)?.value ?? contentType ?? '');
}

/** Older entries have only the joined text. */
function formFields({ fields, fileAttachments = [], body = '' }: HistoryRequest): HistoryField[] {
  if (fields) return fields;
  const texts = body.split(' | ').flatMap((piece) => {
    const [, key = '', value = ''] = /^([^=]*)=(.*)$/s.exec(piece)?.map((part) => part.trim()) ?? [];
    return key && !value.startsWith('@') && !fileAttachments.some((file) => file.key === key)
      ? { key, value }
      : [];
  });
  return [...fileAttachments.map(({ key, name }) => ({ key, value: name, isFile: true })), ...texts];
}

function formParts(request: HistoryRequest, project?: string | null): string[] {
  const files = [...(request.fileAttachments ?? [])];
  return formFields(request).flatMap((field) => {
    const file = field.isFile && (files.shift() ?? { name: field.value });
    if (!fitsForm(field)) return [];
    if (!file) return `--form-string ${quote(`${field.key}=${field.value}`)}`;
    return `-F ${quote(`${field.key}=@"${pathOf(file, project).replace(/["\\]/g, '\\$&')}"`)}`;
  });
}

function bodyParts({ fields, fileAttachments, body }: HistoryRequest, project?: string | null): string[] {
  if (fields)
    return fields.map(
      ({ key, value }) =>
        `--data-urlencode ${quote(`${encodeAroundReferences(key).replaceAll('@', '%40')}=${value}`)}`,
    );
  if (fileAttachments?.[0]) return [`--data-binary ${quote(`@${pathOf(fileAttachments[0], project)}`)}`];
  return body ? [`--data-raw ${quote(body)}`] : [];
}

/** curl refuses an address with a blank, which the application sends encoded. */
const encodeBlanks = (url: string): string =>
  aroundReferences(url.trim(), (piece) => piece.replace(/[\t\r\n]/g, '').replaceAll(' ', '%20'));

/** The curl command of an entry's request summary, with its references unfilled. */
export function buildDefaultCurl(entry: HistoryEntry, project?: string | null): string {
  const { request } = summariesOf(entry);
  if (!request.url) throw new Error('The entry holds no request.');
  const method = (request.method || 'GET').toUpperCase().replace(/^MCP$/, 'POST');
  const multipart = isMultipart(request);
  // A header that begins with "@" names a file of headers.
  const headers = request.headers.filter(
    (header) => /^[^@]/.test(header.key) && !(multipart && isContentType(header)),
  );
  const url = encodeBlanks(request.url);
  const contentType = request.contentType ?? request.fileAttachments?.[0]?.mimeType;
  if (contentType && !multipart && !headers.some(isContentType))
    headers.push({ key: 'Content-Type', value: contentType });

  const passwordOption = PASSWORD_OPTIONS.get(request.auth?.type ?? '');
  const credential = (name: string) => request.auth?.rows.find(({ key }) => key === name)?.value ?? '';
  return [
    'curl --globoff',
    // With -X HEAD, curl would wait for a body.
    method === 'HEAD' ? '--head' : `-X ${quote(method)}`,
    `${url.startsWith('-') ? '--url ' : ''}${quote(url)}`,
    // After a colon, curl would leave an empty header out.
    ...headers.map(({ key, value }) => `-H ${quote(value ? `${key}: ${value}` : `${key};`)}`),
    ...(passwordOption
      ? [`${passwordOption} ${quote(`${credential('username')}:${credential('password')}`)}`]
      : []),
    ...(multipart ? formParts : bodyParts)(request, project),
  ].join(' \\\n  ');
}

/** What the request had and its curl command lacks. */
export function missingInCurl(entry: HistoryEntry): string[] {
  const { request } = summariesOf(entry);
  const { auth, notInCurl = [] } = request;
  const unfit = isMultipart(request) ? formFields(request).filter((field) => !fitsForm(field)) : [];
  return [
    ...(auth && !PASSWORD_OPTIONS.has(auth.type)
      ? [`the ${auth.type.replace(/-signature$/, '')} signature`]
      : []),
    ...unfit.map(({ key }) => `the field "${key}"`),
    ...notInCurl,
  ];
}
