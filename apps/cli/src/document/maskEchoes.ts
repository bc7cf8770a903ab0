import { isReadable, type maskerOf, secretsIn, splitAtFirst, valueToText } from '@pelmor/engine';

const longestActual = 300;
/** What is left of it after masking fills the rest. */
const longestMasked = 30_000;

/** What may be quoted of a header or parameter: all of it, the token behind its scheme, a password, or one cookie's value. */
export function echoesOf([name, value]: [string, string]): string[] {
  const [scheme = '', credentials = ''] = value.split(/\s+/, 2);
  const parts = /cookie$/i.test(name)
    ? value.split(';').map((cookie) => cookie.slice(cookie.indexOf('=') + 1))
    : [credentials];
  const [, password] = /^basic$/i.test(scheme)
    ? splitAtFirst(`${Buffer.from(credentials, 'base64')}`, ':')
    : [];
  return [
    ...[value, ...parts].filter((part) => !isReadable(part)),
    ...secretsIn(JSON.stringify({ password }), true),
  ];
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
