import { base64 } from '../authentication/base64';
import { type Field, fitsCell, splitAtFirst } from './fields';
import {
  type CurlBody,
  isData,
  isForm,
  type LeaveOut,
  percentEncode,
  readData,
  readFormParts,
  sourceOf,
} from './readCurlBody';
import { type CurlOption, readCurlOptions } from './readCurlOptions';
import type { ShellCommand } from './splitShellCommands';

/** What curl would send for a command. */
export interface CurlRequest {
  method: string;
  url: string;
  /** By lower-case name. */
  headers: Map<string, Field>;
  login?: { authType: string; username: string; password: string };
  body?: CurlBody;
  /** The content type that curl gives the body where no header names one. */
  impliedType?: string;
}

export const formType = 'application/x-www-form-urlencoded';

/** What is read here, what the sender does anyway, and what curl only prints. */
const known = new Set(
  `request url header upload-file get head user digest ntlm basic cookie user-agent referer globoff location
  compressed s silent S show-error v verbose i include N no-buffer # progress-bar output write-out trace
  trace-ascii trace-time`.split(/\s+/),
);

export function readCurlRequest(command: ShellCommand, leaveOut: LeaveOut): CurlRequest {
  const all = readCurlOptions(command.words.slice(1));
  const next = all.findIndex(({ name }) => name === 'next');
  const options = next === -1 ? all : all.slice(0, next);
  if (next !== -1) leaveOut('all that follows --next');
  for (const option of options)
    if (!known.has(option.name) && !isData(option) && !isForm(option)) leaveOut(option.written);

  // A backslash keeps curl from taking these for a pattern of several addresses. Browsers write them so.
  const isPlain = Boolean(lastOf(options, 'globoff'));
  const [url = '', ...others] = named(options, 'url').map(({ value }) =>
    isPlain ? value : value.replace(/\\(?=[[\]{}])/g, ''),
  );
  if (others.length > 0) leaveOut('the addresses after the first');
  const request: CurlRequest = { method: 'GET', url, headers: readHeaders(options, leaveOut) };
  addBody(request, options, command.input, leaveOut);
  addLogin(request, options, leaveOut);
  if (lastOf(options, 'head')) request.method = 'HEAD';
  request.method = lastOf(options, 'request')?.value.toUpperCase() || request.method;
  return request;
}

const named = (options: CurlOption[], wanted: string) => options.filter(({ name }) => name === wanted);
const lastOf = (options: CurlOption[], name: string) => named(options, name).at(-1);

function readHeaders(options: CurlOption[], leaveOut: LeaveOut): CurlRequest['headers'] {
  const headers: CurlRequest['headers'] = new Map();
  const removed = new Set<string>();
  for (const { value: line, written } of named(options, 'header')) {
    // "Name;" is a header without a value, "Name:" takes away one of curl's own.
    const [start, rest] = splitAtFirst(line, line.includes(':') ? ':' : ';');
    const [name, value] = [start.trim(), rest?.trim()];
    const key = name.toLowerCase();
    const earlier = headers.get(key)?.[1];
    if (!name || value === undefined || line.startsWith('@')) leaveOut(`${written} without "Name: value"`);
    else if (value === '' && line.includes(':')) {
      removed.add(key);
      leaveOut(`the removal of the header "${name}"`);
    }
    // The sender keeps one row of a name.
    else headers.set(key, [name, earlier ? `${earlier}${key === 'cookie' ? ';' : ','} ${value}` : value]);
  }

  const fillIn = (name: string, value: string | undefined) => {
    const key = name.toLowerCase();
    if (value && !headers.has(key) && !removed.has(key)) headers.set(key, [name, value]);
  };
  fillIn('User-Agent', lastOf(options, 'user-agent')?.value);
  fillIn('Referer', lastOf(options, 'referer')?.value.replace(/;auto$/, ''));
  if (lastOf(options, 'json')) fillIn('Accept', 'application/json');
  const cookies = named(options, 'cookie').filter(({ value, written }) => {
    if (!value.includes('=')) leaveOut(`${written} with a file`);
    else if (headers.has('cookie')) leaveOut(`${written}, which the Cookie header replaces`);
    return value.includes('=');
  });
  fillIn('Cookie', cookies.map(({ value }) => value).join('; '));
  return headers;
}

function addBody(
  request: CurlRequest,
  options: CurlOption[],
  input: ShellCommand['input'],
  leaveOut: LeaveOut,
): void {
  const [address, fragment] = splitAtFirst(request.url, '#');
  const [path, query] = splitAtFirst(address, '?');
  const setUrl = (newPath: string, newQuery?: string) => {
    request.url = newPath + (newQuery ? `?${newQuery}` : '') + (fragment ? `#${fragment}` : '');
  };
  const data = options.filter(isData);
  const form = options.filter(isForm);
  const upload = lastOf(options, 'upload-file');
  const isInQuery = Boolean(lastOf(options, 'get'));
  const hasData = data.length > 0 && !isInQuery;
  // curl itself refuses two kinds of body.
  for (const { written } of [...(upload ? form : []), ...(hasData && (upload || form[0]) ? data : [])])
    leaveOut(`${written} beside another body`);

  if (upload) {
    request.method = 'PUT';
    request.body = sourceOf(upload.value, input);
    if (!request.body) leaveOut(`${upload.written} with piped input`);
    const namesFolder = path.endsWith('/') || /^(\w+:\/\/)?[^/{]+$/.test(path);
    if (namesFolder && upload.value !== '-')
      setUrl(`${path.replace(/\/$/, '')}/${percentEncode(upload.value.replace(/.*[/\\]/, ''))}`, query);
  } else if (form.length > 0) {
    request.method = 'POST';
    request.body = { parts: readFormParts(form, leaveOut) };
  } else if (data.length > 0) {
    const body = readData(data, input, hasData, leaveOut);
    if (!hasData && 'text' in body) {
      setUrl(path, [query, body.text].filter(Boolean).join('&'));
      return;
    }
    request.method = 'POST';
    request.body = body;
    request.impliedType = lastOf(options, 'json') ? 'application/json' : formType;
  }
}

function addLogin(request: CurlRequest, options: CurlOption[], leaveOut: LeaveOut): void {
  const user = lastOf(options, 'user');
  if (!user?.value) return;
  // As basic credentials, the password of another scheme would go out readable.
  if (['negotiate', 'aws-sigv4'].some((name) => lastOf(options, name))) {
    leaveOut(user.written);
    return;
  }
  if (request.headers.has('authorization')) {
    leaveOut(`${user.written}, which the Authorization header replaces`);
    return;
  }
  const [username, password = ''] = splitAtFirst(user.value, ':');
  const authType = ['digest', 'ntlm'].find((name) => lastOf(options, name)) ?? 'basic';
  // A row would lose the blanks around its value.
  if (authType === 'basic' && !(fitsCell(username) && fitsCell(password)) && !user.value.includes('{{')) {
    const encoded = base64(`${username}:${password}`);
    request.headers.set('authorization', ['Authorization', `Basic ${encoded}`]);
  } else request.login = { authType, username, password };
}
