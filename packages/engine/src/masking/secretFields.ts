import { valueToText } from '../capture/valueToText';
import { isPlaceholder, isSecretName } from '../credentialHeaders';
import type { Place } from './hidePlaces';

/** Files are longer. */
export const longestSecret = 10_000;

/** Other than `admin`, `TOO_SHORT`, `iPhone14Pro`, `customerID`, `SKU12345`, and the parts of `2026-12-30T15:39:45Z` */
const noWord =
  /(?<![A-Za-z\d])(?!([A-Za-z][a-z]{0,24}\d{0,4}([A-Z][a-z]{1,15}\d{0,4}){0,5}(ID)?|[A-Z]{1,15}\d{0,7}|\d{1,11}(T\d+)?[A-Za-z]{0,2})(?![A-Za-z\d]))[A-Za-z\d]/;

/** Words and short numbers. They stand in many texts, and a report without them can't be read. */
export const isReadable = (text: string): boolean => !noWord.test(text);

/** Whether what stands under this name is secret though it can be read. A `PROJECT_KEY` may be "orders". */
export const isSurelySecret = (name: string): boolean =>
  isSecretName(name) && /pass|pwd|pw$|secret|token$/i.test(name);

/** "too_short", "must have 8 letters", a date: a server says what is wrong with a password under the password's name. */
const isStatement = (value: string): boolean =>
  isReadable(value) && /\s|^\D*$|^.{0,4}$|^\d{4}-\d\d-\d\d/.test(value);

/** Whether what a server sent under this name is a secret. */
export function isReceivedSecret(name: string, value: unknown): boolean {
  const text = valueToText(value);
  if (isSurelySecret(name)) return !isStatement(text);
  return isSecretName(name) && text.length <= longestSecret && !isReadable(text);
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

/** Finds JWTs and the fields that hold secrets. `secrets` takes those that other texts may quote without their names. */
export function findFields(text: string, isSent = false, secrets = new Set<string>()): Place[] {
  const places: Place[] = [];
  const add = (value: string, from: number) => {
    if (secrets.size < MOST_SECRETS && !(isReadable(value) && /^[a-z•]*$/i.test(value)))
      secrets.add(value.replace(/\\(["\\/])/g, '$1'));
    places.push([from, from + value.length]);
  };
  readNamed(text, blockStart, (_, from) => {
    const block = text.slice(from, endOfBlock(text, from));
    for (const { 0: part, index } of block.matchAll(run)) if (!isReadable(part)) add(part, from + index);
    return block;
  });
  for (const [start, value] of isSent ? sentFields : fields)
    readNamed(text, start, (name, from) => {
      value.lastIndex = from;
      const [found = '', , bare] = value.exec(text) ?? [];
      // The user's own password may be any text.
      const isOwn = isSent && !bare && isSurelySecret(name);
      if (isOwn ? !isPlaceholder(found) : isReceivedSecret(name, found)) add(found, from);
      return found;
    });
  for (const { 0: found, index } of text.matchAll(jwt)) add(found, index);
  return places;
}

/** Reads what stands behind secrets' names. */
function readNamed(text: string, start: RegExp, read: (name: string, from: number) => string): void {
  let end = 0;
  for (const { 0: before, 1: name = '', index } of text.matchAll(start)) {
    const from = index + before.length;
    if (from >= end && isSecretName(name)) end = from + read(name, from).length;
  }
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
  findFields(text, isSent, secrets);
  return [...secrets];
}
