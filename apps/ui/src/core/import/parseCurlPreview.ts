import {
  type CurlOption,
  type CurlRequest,
  readCurl,
  readCurlOptions,
  type ShellCommand,
  splitAtFirst,
  startsWithCurl,
} from '@pelmor/engine';

export interface DetectedSecret {
  value: string;
  label: string;
  kind: 'credentials' | 'token' | 'key';
}

/** Of the first request, where the text has several; `secrets` and `commands` are those of all. */
export interface RequestPreview {
  method: string;
  origin: string;
  host: string;
  /** With the query. */
  path: string;
  /** The stem of the document's name. */
  title: string;
  chips: string[];
  /** Each value once. */
  secrets: DetectedSecret[];
  /** What the document won't hold. */
  notes: string[];
  commands: { options: CurlOption[]; input: ShellCommand['input'] }[];
}

export type CurlPreview = RequestPreview | { error: string };

const AUTH_SCHEME = /^(bearer|basic|token)\s+(.*)$/is;
const SECRET_HEADER = /api[-_]?key|token|secret/i;
const NO_URL = { error: "Couldn't find a URL in that command." };

const isAuthorization = (name = '') => name.trim().toLowerCase() === 'authorization';

/** Without a login that goes unsent: its password is no secret of the document. */
function readSentOptions({ words }: ShellCommand): CurlOption[] {
  const options = readCurlOptions(words.slice(1));
  const isReplaced = options.some(
    ({ name, value }) => name === 'header' && isAuthorization(splitAtFirst(value, ':')[0]),
  );
  return isReplaced ? options.filter(({ name }) => name !== 'user') : options;
}

function readSecret({ name, value: text }: CurlOption): DetectedSecret | undefined {
  const [start, rest = ''] = splitAtFirst(text, ':');
  // Many services take their key as the user's name, without a password.
  if (name === 'user') return { value: rest || start, label: 'Basic auth', kind: 'credentials' };
  if (name !== 'header') return undefined;
  const [label, value] = [start.trim(), rest.trim()];
  if (isAuthorization(label))
    return { value: AUTH_SCHEME.exec(value)?.[2] ?? value, label: 'Authorization', kind: 'token' };
  return SECRET_HEADER.test(label) ? { value, label, kind: 'key' } : undefined;
}

/** The secret that an option holds; it is the last occurrence of that text in the option's value. */
export function secretOf(option: CurlOption): DetectedSecret | undefined {
  const secret = readSecret(option);
  return secret?.value && !/^\{\{[^{}]*\}\}$/.test(secret.value) ? secret : undefined;
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

const authChip = (scheme: string) => `${scheme.charAt(0).toUpperCase()}${scheme.slice(1).toLowerCase()} auth`;

function chipsOf({ body, headers, login }: CurlRequest, { searchParams: { size } }: URL): string[] {
  const chips: string[] = [];
  if (body) chips.push('text' in body && isJson(body.text) ? 'JSON body' : 'Body');
  if (size > 0) chips.push(`${size} query param${size > 1 ? 's' : ''}`);
  for (const [name, value] of headers.values()) {
    const scheme = AUTH_SCHEME.exec(value)?.[1];
    if (isAuthorization(name)) chips.push(scheme ? authChip(scheme) : 'Auth header');
    else chips.push(`${name} header`);
  }
  if (login) chips.push(authChip(login.authType));
  return [...new Set(chips)];
}

const withBraces = (text: string) => text.replace(/%7B/gi, '{').replace(/%7D/gi, '}');

function titleOf({ pathname, hostname }: URL): string {
  const segment = withBraces(pathname)
    .split('/')
    .find((part) => !/^(v?\d+|\{.*\})?$/i.test(part));
  return (segment || hostname.split('.')[0] || 'request').replace(/[^\w-]/g, '-').toLowerCase();
}

export function parseAddress(address: string): URL | undefined {
  // Without a scheme curl sends http, and so does the request.
  const absolute = /^[a-z][a-z\d+.-]*:\/\//i.test(address) ? address : `http://${address}`;
  return /^https?:/i.test(absolute) && URL.canParse(absolute) ? new URL(absolute) : undefined;
}

/** What a text becomes, read as the importer reads it. */
export function parseCurlPreview(input: string): CurlPreview {
  const text = input.trim();
  if (!text) return { error: 'Paste a curl command to see what it becomes.' };
  if (!startsWithCurl(`${text} `))
    return {
      error: `That doesn't start with "curl". Paste a full curl command, or pick a file on the left.`,
    };
  const reading = readCurl(text, (request, _, command) => ({
    request,
    options: readSentOptions(command),
    input: command.input,
  }));
  if (!reading) return NO_URL;
  const { requests: commands, notes } = reading;
  const request = commands[0]?.request;
  if (!request) return { error: 'That command has a quote that is never closed.' };
  if (!request.url) return NO_URL;
  const url = parseAddress(request.url);
  if (!url) return { error: "That URL doesn't look valid." };

  const secrets = new Map<string, DetectedSecret>();
  for (const secret of commands.flatMap(({ options }) => options.map(secretOf)))
    if (secret && !secrets.has(secret.value)) secrets.set(secret.value, secret);
  const several = `The text has ${commands.length} curl commands. Each becomes a request of this file.`;
  return {
    method: request.method,
    origin: withBraces(url.origin),
    host: withBraces(url.host),
    path: withBraces(url.pathname + url.search),
    title: titleOf(url),
    chips: chipsOf(request, url),
    secrets: [...secrets.values()],
    notes: commands.length > 1 ? [several, ...notes] : notes,
    commands,
  };
}
