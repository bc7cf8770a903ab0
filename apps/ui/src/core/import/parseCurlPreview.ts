import {
  type CurlOption,
  type CurlRequest,
  isData,
  isPlaceholder,
  isSecretName,
  readCurl,
  readCurlOptions,
  type ShellCommand,
  splitAtFirst,
  startsWithCurl,
} from '@pelmor/engine';
import {
  AUTH_SCHEME,
  type ChangeValue,
  type CurlPlace,
  type CurlValues,
  isAuthorization,
  mapBodyValues,
  mapCurlValues,
} from './mapCurlValues';
import { type DetectedSecret, isLongSecret, leaving, referToSecrets, secretKey } from './referToSecrets';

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
  secrets: DetectedSecret[];
  /** What the document won't hold. */
  notes: string[];
  commands: CurlValues[];
  /** One variable can't stand for several. */
  hasOneOrigin: boolean;
}

export type CurlPreview = RequestPreview | { error: string };

const NO_URL = { error: "Couldn't find a URL in that command." };

/** Without a login that goes unsent: its password is no secret of the document. */
function readSentOptions({ words }: ShellCommand): CurlOption[] {
  const options = readCurlOptions(words.slice(1));
  const isReplaced = options.some(
    ({ name, value }) => name === 'header' && isAuthorization(splitAtFirst(value, ':')[0]),
  );
  return isReplaced ? options.filter(({ name }) => name !== 'user') : options;
}

/** Whether a secret is sent encoded depends on all fields beside it, so those of several options become one text. */
function joinFields(options: CurlOption[], { url, body }: CurlRequest): CurlOption[] {
  const data = options.filter(isData);
  if (data.length === 0 || options.some(({ name }) => name === 'json' || name === 'next')) return options;
  const others = options.filter((option) => !isData(option) && option.name !== 'get');
  if (options.some(({ name }) => name === 'get')) {
    const address = others.find(({ name }) => name === 'url');
    return others.map((option) => (option === address ? { ...option, value: url } : option));
  }
  if (data.length === 1 || !body || !('text' in body)) return options;
  return [...others, { name: 'data-raw', written: '--data-raw', value: body.text }];
}

/** As in an imported collection: every cookie, and what is named like a secret. */
function kindOf(name: string, place: CurlPlace): DetectedSecret['kind'] | undefined {
  if (place === 'login') return 'credentials';
  if (isAuthorization(name) && place === 'header') return 'token';
  if (place === 'header') return isSecretName(name) || /api[-_]?key|[cx]srf/i.test(name) ? 'key' : undefined;
  // In JSON a "key" most often stands beside its "value".
  const isSecret = place === 'cookie' || (isSecretName(name) && !(place === 'json' && /^key$/i.test(name)));
  return isSecret ? 'field' : undefined;
}

/** `known` are the secrets of an earlier look: whether a form's value is sent encoded depends on what else leaves it. */
function collectSecrets(
  commands: RequestPreview['commands'],
  known: DetectedSecret[] = [],
): DetectedSecret[] {
  const keys = new Map<string, DetectedSecret>();
  const fields = new Map<string, DetectedSecret>();
  const collect: ChangeValue = (value, label, place) => {
    const kind = kindOf(label, place);
    if (!kind || isPlaceholder(value)) return value;
    const secret = { value, label, kind };
    const found = kind === 'field' ? fields : keys;
    if (!found.has(secretKey(secret))) found.set(secretKey(secret), secret);
    return value;
  };
  const leave = leaving(known);
  for (const { options, input } of commands) {
    for (const option of options) mapCurlValues(option, collect, leave);
    if (input && 'text' in input) mapBodyValues(input.text, collect, leave);
  }
  return [...keys.values(), ...[...fields.values()].filter(({ value }) => !keys.has(value))];
}

function findSecrets(commands: RequestPreview['commands']): DetectedSecret[] {
  const whole = collectSecrets(commands, collectSecrets(commands));
  // An address within another holds them encoded, which is another value for a variable.
  const all = new Map(whole.map((secret) => [secretKey(secret), secret]));
  for (const command of commands)
    referToSecrets(command, whole, (secret) => {
      if (!all.has(secretKey(secret))) all.set(secretKey(secret), secret);
      return '{{secret}}';
    });
  return [...all.values()];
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

function titleOf({ pathname, hostname }: URL, secrets: DetectedSecret[]): string {
  const long = secrets.filter(isLongSecret);
  const segment = withBraces(pathname)
    .split('/')
    .find((part) => !/^(v?\d+|\{.*\})?$/i.test(part) && !long.some(({ value }) => part.includes(value)));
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
    options: joinFields(readSentOptions(command), request),
    input: command.input,
  }));
  if (!reading) return NO_URL;
  const { requests: commands, notes } = reading;
  const request = commands[0]?.request;
  if (!request) return { error: notes[0] ?? '' };
  if (!request.url) return NO_URL;
  const url = parseAddress(request.url);
  if (!url) return { error: "That URL doesn't look valid." };

  const secrets = findSecrets(commands);
  const several = `The text has ${commands.length} curl commands. Each becomes a request of this file.`;
  return {
    method: request.method,
    origin: withBraces(url.origin),
    host: withBraces(url.host),
    path: withBraces(url.pathname + url.search),
    title: titleOf(url, secrets),
    chips: chipsOf(request, url),
    secrets,
    notes: commands.length > 1 ? [several, ...notes] : notes,
    commands,
    hasOneOrigin: commands.every(({ request: { url: other } }) => parseAddress(other)?.origin === url.origin),
  };
}
