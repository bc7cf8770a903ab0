import { valueToText } from '../capture/valueToText';
import { credentialMask, isPlaceholder, isSecretName } from '../credentialHeaders';

/** `admin`, `TOO_SHORT`, `iPhone14Pro`, `customerID`, `SKU12345`, and the parts of `2026-12-30T15:39:45Z` */
const word =
  /^([A-Za-z][a-z]{0,24}\d{0,4}([A-Z][a-z]{1,15}\d{0,4}){0,5}(ID)?|[A-Z]{1,15}\d{0,7}|\d{1,11}(T\d+)?[A-Za-z]{0,2})$/;
/** What is longer is a file. */
const longestSecret = 10_000;

/** Words and short numbers. They stand in many texts, and a report without them can't be read. */
export const isReadable = (text: string): boolean =>
  text.length > longestSecret || (text.match(/[A-Za-z\d]+/g) ?? []).every((part) => word.test(part));

/** Whether what stands under this name is secret though it can be read. A `PROJECT_KEY` may be "orders". */
export const isSurelySecret = (name: string): boolean =>
  isSecretName(name) && /pass|pwd|pw$|secret|credential|basic.?auth|api.?key|token$/i.test(name);

/** "too_short", "must have 8 letters", a date: a server says what is wrong with a password under the password's name. */
const isStatement = (value: string): boolean =>
  isReadable(value) && /\s|^\D*$|^.{0,4}$|^\d{4}-\d\d-\d\d/.test(value);

/** Whether what a server sent under this name is a secret. */
export function isReceivedSecret(name: string, value: unknown): boolean {
  const text = valueToText(value);
  return isSecretName(name) && !(isSurelySecret(name) ? isStatement(text) : isReadable(text));
}

/** Where a value begins, with the name before it, and the value. Texts may be as long as a file, so each search has its limit. */
type Field = [start: RegExp, value: RegExp];
const fields: Field[] = [
  // `"name": "value"`, `name=value`, `{ name: 'Set-Cookie', value: '…' }`, with backslashes where it stands in another text
  [
    /[:=](?<=([\w$-]{1,99})\\{0,7}["'`]?(?:,\s{0,99}\\{0,7}["'`]?value\\{0,7}["'`]?|\])?\s{0,9}.)[:=]{0,2}>?\s{0,9}(?:b?\\{0,7}["'`])?/g,
    /(?<=(\\{0,7}["'`]))(?:\\{3}.|\\(?!\\\\).|[^\\]){0,9999}?(?=\1|$)|([^\s"'`\\,;&<>(){}[\]]+)/sy,
  ],
  [/<([\w:.-]{1,99})(?:\s[^<>]{0,999})?>/g, /[^<>]+(?=<\/)/y],
];
/** Values stand in a form as they are, with `&` and line breaks, and reach to the next name. */
const formField: Field = [
  /(?<=^|[&\n])([\w.[\]-]{1,99})(?:=|: )/g,
  /.*?(?=[&\n][\w.[\]-]{1,99}(?:=|: )|$)/sy,
];
const sentFields = [formField, ...fields];
/** `"token": {"value": …}` */
const blockStart = /[[{](?<=([\w$-]{1,99})\\{0,7}["'`]?\s{0,9}[:=]\s{0,9}.)/g;
const run = /[^\s"'`\\,;&<>(){}[\]]+/g;
const jwt = /eyJ(?<![\w-]...)[\w-]{5,}\.[\w-]{5,}(\.[\w-]*){0,3}/g;

/** Each is looked for everywhere, and a long list may hold thousands. */
const MOST_SECRETS = 100;

/** Masks JWTs and the fields that hold secrets. `secrets` takes those that other texts may quote without their names. */
export function maskFields(text: string, isSent = false, secrets = new Set<string>()): string {
  const hide = (value: string) => {
    if (secrets.size < MOST_SECRETS && !(isReadable(value) && /^[a-z•]*$/i.test(value)))
      secrets.add(value.replace(/\\(["\\/])/g, '$1'));
    return credentialMask;
  };
  const below = replaceNamed(text, blockStart, (_, from) => {
    const block = text.slice(from, endOfBlock(text, from));
    return [block, block.replace(run, (part) => (isReadable(part) ? part : hide(part)))];
  });
  return (isSent ? sentFields : fields)
    .reduce(
      (shown, [start, value]) =>
        replaceNamed(shown, start, (name, from) => {
          value.lastIndex = from;
          const [found = '', , bare] = value.exec(shown) ?? [];
          // The user's own password may be any text.
          const isOwn = isSent && !bare && isSurelySecret(name);
          const isSecret = isOwn ? !isPlaceholder(found) : isReceivedSecret(name, found);
          return [found, isSecret ? hide(found) : found];
        }),
      below,
    )
    .replace(jwt, hide);
}

/** Replaces what stands behind secrets' names. */
function replaceNamed(
  text: string,
  start: RegExp,
  change: (name: string, from: number) => [found: string, shown: string],
): string {
  let changed = '';
  let read = 0;
  for (const { 0: before, 1: name = '', index } of text.matchAll(start)) {
    const from = index + before.length;
    if (from < read || !isSecretName(name)) continue;
    const [found, shown] = change(name, from);
    changed += text.slice(read, from) + shown;
    read = from + found.length;
  }
  return changed + text.slice(read);
}

function endOfBlock(text: string, from: number): number {
  const bracket = /[[\]{}]/g;
  bracket.lastIndex = from;
  for (let depth = 1; depth > 0; ) {
    const found = bracket.exec(text);
    if (!found) return text.length;
    depth += /[[{]/.test(found[0]) ? 1 : -1;
  }
  return bracket.lastIndex;
}

export function secretsIn(text: string, isSent = false): string[] {
  const secrets = new Set<string>();
  maskFields(text, isSent, secrets);
  return [...secrets];
}
