import { credentialMask, isSecretName, valueToText } from '@pelmor/engine';

type Hide = (text: string) => string;

const longestActual = 300;

/** What a server may echo of a header: all of it, the token behind its scheme, or one cookie's value. */
export function echoesOf([name, value]: [string, string]): string[] {
  if (name.toLowerCase() !== 'cookie') return [value, value.replace(/^\S+\s+/, '')];
  return [value, ...value.split(';').map((cookie) => cookie.slice(cookie.indexOf('=') + 1).trim())];
}

/**
 * A header of a list, or a field of JSON; the cut may have taken its closing quote. Texts may be as long as a file, so
 * they are read in runs: a choice at each letter would exceed the stack.
 */
const namedText = /("key":"([^"]*)","value":|"([^"]*)"\s*:\s*)"[^"\\]*(?:\\.[^"\\]*)*"?/g;

export const maskSecretFields: Hide = (text) =>
  text.replace(namedText, (whole, start, header, field) =>
    isSecretName(header ?? field) ? `${start}"${credentialMask}"` : whole,
  );

/** What an assertion got, short and without credentials. It is cut after masking, which finds only whole values. */
export function maskActual(actual: unknown, hide: Hide, maskCredentials: Hide): unknown {
  if (actual === undefined) return undefined;
  const text = valueToText(actual);
  const hidden = hide(text);
  const masked = maskSecretFields(maskCredentials(hidden.slice(0, longestActual)));
  if (hidden.length > longestActual) return `${masked}… (${text.length} characters)`;
  return masked === text ? actual : masked;
}
