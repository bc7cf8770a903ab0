import { isReadable, type maskerOf, secretsIn, splitAtFirst, valueToText } from '@pelmor/engine';

const longestActual = 300;
/** What is left of it after masking fills the rest. */
const longestMasked = 30_000;

/** What may be quoted of a header or parameter: all of it, a cookie's value, the token behind its scheme, or a password. */
export function echoesOf([, value]: [name: string, value: string]): string[] {
  const cookies = value.split(';').map((cookie) => cookie.slice(cookie.indexOf('=') + 1));
  const [, scheme = '', token = ''] = /^([\w-]+) +(.+)/s.exec(value) ?? [];
  const [, password] = /^basic$/i.test(scheme) ? splitAtFirst(`${Buffer.from(token, 'base64')}`, ':') : [];
  return [
    ...[value, ...cookies].filter((text) => !isReadable(text)),
    ...secretsIn(JSON.stringify({ token, password }), true),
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
