import { valueToText } from '../capture/valueToText';
import { credentialMask, isSecretName } from '../credentialHeaders';

/**
 * Names that say it, also as `SecretString` or `TOKEN_PROD`. Under others, such as `session`, `sort_key` or `token_id`, only
 * what looks random is secret.
 */
const secretName =
  /passw(or)?d(?!.*(less|strength|changed?|reset)$)|((?<!(boarding|day|first|season|ski)[-_ ]?)pass|pwd?|secrets?|token|jwt|credentials?|cookies?|authorization|basic[-_ ]?auth|(api|access|aes|auth|encrypt\w*|hmac|license|master|private|secret|sign\w*)[-_ ]?key)([-_ ]?(value|string|binary|text|data|base|code|phrase|answer|header|prod|production|dev|staging|test|live|old|new|current|\d))*$/i;
/** Under these, everything that isn't written by hand. */
const likelySecretName = /(^auth|tokens|(account|app|client)[-_ ]?key)$/i;
/** Tokens of pages and of language models, and keys that are often UUIDs. */
export const isOrdinaryName = (name: string): boolean =>
  /^((next|prev(ious)?)([-_]?(page|sync|continuation))?|page|sync|continuation|max|stop|pad|unk|[be]os)[-_]?token$|(primary|foreign|sort|partition|row|cache|idempotency)[-_]?key$/i.test(
    name,
  );

/** A part of what people write: `Keynote`, `photoGallery`, `INV2024001`, `24h`, `20240101T120000`. */
const writtenPart =
  /^(?![a-z]{11}.*\d)(([A-Z]?[a-z]{1,15}([A-Z][a-z]{0,15}){0,3}|[A-Z]{1,15})?\d{0,8}(T\d{4,6}Z?)?|\d{1,4}[a-z]{1,3})$/;
const isDate = /^\d{4}-\d\d-\d\d/;
/** The expressions would exceed the stack in a file's content. */
const longestToken = 10_000;

const unwrittenParts = (text: string): string =>
  text
    .split(/[^A-Za-z\d]/)
    .filter((part) => !writtenPart.test(part))
    .join(' ');

/** Whether it is no slug, date, language or amount, so that a report can be read without it. */
export const looksLikeToken = (text: string): boolean =>
  text.length < longestToken && /^\S{8,}$/.test(text) && !isDate.test(text) && unwrittenParts(text) !== '';

const word = /^(?=.*[aeiouy])(?!.*[^aeiouyhs]{4})[a-z]{3,}$/i;
const pathOrFile = /^0x|^[^/]*\/.*[^=]$|\.[a-z]\w{1,3}$/;

const hexadecimal = /^(?=.*\d)(?=.*[a-f])[\da-f-]{16,}$/i;

/** Whether hardly a word can be read in it: `iPhone14Pro` and `order-17-attempt2b` are ordinary keys. */
function looksRandom(text: string): boolean {
  if (!looksLikeToken(text) || pathOrFile.test(text)) return false;
  if (hexadecimal.test(text)) return true;
  if (!/\d/.test(text) && text.length < 20) return false;
  // Longer numbers stand in ordinary keys, too.
  const runs = unwrittenParts(text).match(/[A-Z]?[a-z]+|[A-Z]+|(?<!\d)\d{1,3}(?!\d)/g) ?? [];
  const unreadable = runs.filter((run) => !word.test(run)).join('').length;
  return unreadable >= 8 && 3 * unreadable > runs.join('').length;
}

const reference = /^\{\{[^{}]*\}\}$/;
const scheme = /^(basic|bearer|digest|token) /i;

/** Whether what was sent under this name is a secret. */
function isSentSecret(name: string, value: unknown): boolean {
  const text = valueToText(value);
  // A cloud has a `primaryKey` and a `secondaryKey`.
  const isOrdinary =
    isOrdinaryName(name) &&
    !(/primary[-_ ]?key$/i.test(name) && /^([\da-f]{32}|[\w+/]{40,9999}=*)$/i.test(text));
  if (!isSecretName(name) || isOrdinary || reference.test(text)) return false;
  // Empty, or `Unexpected token: "}"`.
  if (!/[\p{L}\d]/u.test(text)) return false;
  // Those of a conference or of statistics are numbers, or `SES1234567`.
  if (/session[-_ ]?id$/i.test(name)) return looksLikeToken(text) && /[a-z]/i.test(text);
  const credentials = text.replace(scheme, '');
  const isLikely = credentials !== text || (likelySecretName.test(name) && !/^oauth/i.test(text));
  return secretName.test(name) || looksRandom(credentials) || (isLikely && looksLikeToken(credentials));
}

/** A server says what is wrong with a password under the password's name. */
const state =
  /^(required|missing|(in)?valid|(in)?correct|wrong|expired|revoked|blank|empty|unknown|none|null|true|false|yes|no|(in)?active|(en|dis)abled|string)$/i;
const codeOrScript = /^[A-Z]+(_[A-Z]+)+$|\p{Lo}/u;

/** `too_short`, `auth/weak-password`, `string.min`, `isNotEmpty` */
const flaw =
  /^([a-z]+[._:/-])?(too[-_]?(short|long|small|weak|common|similar)|(min|max)([-_]?length)?|(is[-_]?)?(not[-_]?(blank|empty|null)|required|missing|invalid|incorrect|weak|wrong)([-_]password)?)$/i;

function isStatement(value: string): boolean {
  if (value.length > 1000) return false;
  if (state.test(value) || flaw.test(value) || isDate.test(value) || codeOrScript.test(value)) return true;
  const words = value.split(' ');
  return (
    words.length > 1 &&
    !scheme.test(value) &&
    words.every((word) => /^[\p{L}\p{P}]+$|^\d{1,4}\p{P}*$/u.test(word))
  );
}

/** The same for what came from a server. */
export const isReceivedSecret = (name: string, value: unknown): boolean =>
  isSentSecret(name, value) && !isStatement(valueToText(value));

type IsSecret = typeof isSentSecret;

/** Masks the secrets in what a server, a script or a plugin said. */
export const maskFields = (text: string, isSecret: IsSecret = isReceivedSecret): string =>
  maskTexts(text, isSecret).replace(element, (whole, tag, name, value) =>
    isSecret(name, value) ? tag + credentialMask : whole,
  );

/** The same for the body of a request, also for a form, or the `name: value` lines that stand for its parts. */
export function maskSentFields(text: string, isSecret: IsSecret = isSentSecret): string {
  const masked = maskFields(text, isSecret);
  const form = forms.find(({ start }) => start.test(text));
  if (!form) return masked;
  return masked.replace(form.field, (whole, start, name, value) =>
    isSecret(name, value) ? start + credentialMask : whole,
  );
}

/** Values stand there as they are, with `&` and line breaks, and reach to the next name. */
const forms = [
  { start: /^(?!\s*[{["<])[^:=&\n]{1,99}=/, field: /((?:^|&)([^=&\n]{1,99})=)(.*?)(?=&[^=&\n]{1,99}=|$)/gs },
  {
    start: /^(?!\s*[{["<])[^:=\n]{1,99}: /,
    field: /((?:^|\n)([^:=\n]{1,99}): )(.*?)(?=\n[^:=\n]{1,99}: |$)/gs,
  },
];

/** A login has a few. Thousands stand in lists, where they are ids, and each would be looked for everywhere. */
const MOST_SECRETS = 50;

/** The values that would be masked, for texts that quote them without their names. */
function collectFrom(text: string, mask: typeof maskFields, isSecret: IsSecret): string[] {
  const secrets = new Set<string>();
  mask(text, (name, value) => {
    const text = `${value}`;
    // A report without every "admin", "en-US" or "40000" can't be read.
    const isFound = looksLikeToken(text) || (/pass|pwd|pw$/i.test(name) && !/^[a-z]*$/i.test(text));
    if (secrets.size < MOST_SECRETS && isFound && isSecret(name, value)) secrets.add(text);
    return false;
  });
  return [...secrets];
}
export const receivedSecrets = (text: string) => collectFrom(text, maskFields, isReceivedSecret);
export const sentSecrets = (text: string) => collectFrom(text, maskSentFields, isSentSecret);

/**
 * `"name": "`, as JSON, JavaScript, Python and markup write it, with its backslashes where it stands in another text.
 * Every part has its limit: texts may be as long as a file.
 */
const fieldStart =
  /(?:(\\{0,7}["'`])([^"'`\\\n]{1,99})\1|(?<![\w$-])([\w$-]{1,99}))\s{0,9}(?::|=>?)\s{0,9}(?:b?(\\{0,7}["'`])|(\d{4,99})(?![\w.]))/g;
const element = /(<([\w:.-]{1,99})(?:\s[^<>]{0,999})?>)([^<>]+)(?=<\/)/g;

function maskTexts(text: string, isSecret: IsSecret): string {
  const start = new RegExp(fieldStart);
  let masked = '';
  let read = 0;
  // In a list of headers, the name is itself a value.
  let header: string | undefined;
  for (let found = start.exec(text); found; found = start.exec(text)) {
    const [, , quoted, bare = '', quote, number = ''] = found;
    const name = quoted ?? bare;
    const from = start.lastIndex - number.length;
    const to = quote ? endOfText(text, from, quote) : start.lastIndex;
    const value = text.slice(from, to);
    const named = (/^value$/i.test(name) && header) || name;
    header = /^(key|name)$/i.test(name) ? value : undefined;
    // In a sentence, "password: 1024" tells of its length.
    if (!(quote ? isSecret(named, value) : quoted && isSecret(name, Number(number)))) continue;
    masked += text.slice(read, from) + credentialMask;
    read = to;
    start.lastIndex = to;
  }
  return masked + text.slice(read);
}

/** The next quote with the same backslashes; more of them belong to the text, and a cut text has no end. */
function endOfText(text: string, from: number, quote: string): number {
  const sign = quote.slice(-1);
  for (let at = text.indexOf(sign, from); at >= 0; at = text.indexOf(sign, at + 1)) {
    let slashes = 0;
    while (at - slashes > from && text[at - slashes - 1] === '\\') slashes += 1;
    if (slashes % (2 * quote.length) === quote.length - 1) return at - quote.length + 1;
  }
  return text.length;
}
