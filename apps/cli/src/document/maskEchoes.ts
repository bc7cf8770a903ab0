import { type maskerOf, valueToText } from '@pelmor/engine';

const longestActual = 300;
/** What is left of it after masking fills the rest. */
const longestMasked = 30_000;

/** What may be quoted of a header: all of it, the token behind its scheme, or one cookie's value. */
export function echoesOf([name, value]: [string, string]): string[] {
  const isSet = /^set-cookie$/i.test(name);
  if (!isSet && !/^cookie$/i.test(name)) return [value, value.replace(/^\S+\s+/, '')];
  const cookies = value.split(';').map((cookie) => cookie.slice(cookie.indexOf('=') + 1).trim());
  // The attributes of a new cookie follow it. Others may hold a language.
  return [value, ...cookies.slice(0, isSet ? 1 : undefined).filter((cookie) => !/^[a-z]*$/i.test(cookie))];
}

/** What an assertion got, short and without credentials. It is cut after masking, which finds only whole values. */
export function maskActual(
  actual: unknown,
  { text: hide, message }: Pick<ReturnType<typeof maskerOf>, 'text' | 'message'>,
): unknown {
  if (actual === undefined) return undefined;
  const text = valueToText(actual);
  const hidden = hide(text.slice(0, longestMasked));
  const masked = message(hidden.slice(0, longestActual));
  if (hidden.length > longestActual || text.length > longestMasked)
    return `${masked}… (${text.length} characters)`;
  return masked === text ? actual : masked;
}
