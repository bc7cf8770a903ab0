import { readLeniently } from '../capture/getValueAtPath';
import { isPlaceholder, isSecretName } from '../credentialHeaders';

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
  isSecretName(name) && /pass|pwd|pw$|secret|token$/i.test(name);

/** "required", "too_short", "must have 8 letters": a server says what is wrong with a password under the password's name. */
const isStatement = (value: string): boolean => /\s/.test(value) || !/\d/.test(value);

/** `name: "value"`, as JSON, scripts and headers have it. A value may hold further ones, so it is only looked at. */
const field =
  /(?<![\w$-])([\w$-]{1,99})\\{0,7}["'`]?\s{0,9}[:=]\s{0,9}(?=b?\\{0,7}(["'`])(.{1,999}?)(?:\\{0,7}\2|$)|([^\s"'`\\,;&<>(){}[\]]+))/gs;
const element = /<([\w:.-]{1,99})(?:\s[^<>]{0,999})?>()([^<>]+)<\//g;
/** Values stand in a form as they are, with `&` and line breaks, and reach to the next name. */
const formField = /(?<=^|[&\n])([\w.[\]-]{1,99})(?:=|: )()(.*?)(?=[&\n][\w.[\]-]{1,99}(?:=|: )|$)/gs;

const jwt = /\beyJ[\w-]{5,}\.[\w-]{5,}(\.[\w-]*){0,3}/g;

/** Each is looked for everywhere, and a long list may hold thousands. */
const MOST_SECRETS = 100;

/**
 * The JWTs, and the texts at or below a secret's name. What can be read isn't among them: a server says what is wrong with a password
 * under the password's name. Of what was sent as one, only single words such as "admin" are left out.
 */
export function secretsIn(text: string, isSent = false): string[] {
  const secrets = new Set<string>(text.match(jwt));
  const note = (name: string, value: string) => {
    const isWord = isSent
      ? /^[a-z]*$/i.test(value) || isPlaceholder(value)
      : isReadable(value) && isStatement(value);
    const isSecret = isSurelySecret(name) ? !isWord : !isReadable(value);
    if (isSecret && secrets.size < MOST_SECRETS) secrets.add(value);
  };
  const found: [name: string, value: unknown][] = [['', text]];
  for (const [secretName, value] of found) {
    const held = readLeniently(value);
    if (typeof held === 'object' && held !== null) {
      const { name = '', key = name } = held as Record<string, unknown>;
      for (const [own, inner] of Object.entries(held)) {
        const label = own === 'value' ? `${key}` : own;
        found.push([isSecretName(label) ? label : secretName, inner]);
      }
    } else if (secretName) note(secretName, `${value}`);
  }
  if (found.length > 1) return [...secrets];
  for (const pattern of isSent ? [field, element, formField] : [field, element])
    for (const [, name = '', , quoted, bare = ''] of text.matchAll(pattern))
      if (isSecretName(name)) note(name, quoted ?? bare);
  return [...secrets];
}
