import { aroundReferences } from '@pelmor/engine';
import { type ChangeValue, type CurlValues, mapBodyValues, mapCurlValues } from './mapCurlValues';

export interface DetectedSecret {
  value: string;
  label: string;
  /** A field's value, of a cookie too, may be as short as "1": it is a secret only under its own name. */
  kind: 'credentials' | 'token' | 'key' | 'field';
}

/** Under one key, a value is one secret. */
export const secretKey = ({ kind, label, value }: DetectedSecret): string =>
  kind === 'field' ? `${label}=${value}` : value;

/** Shorter values also occur by chance, in addresses and names. */
const LONG = 12;
/** With more, the pattern would take seconds for a large body. */
const MOST_LONG = 100;

const encodedPattern = (character: string): string =>
  Array.from(new TextEncoder().encode(character), (byte) => `%${byte.toString(16).padStart(2, '0')}`)
    .join('')
    .replace(/[a-f]/g, (digit) => `[${digit}${digit.toUpperCase()}]`);

/** Matches a text as it stands, and URL-encoded. */
const patternOf = (text: string): string =>
  text.replace(/\W/gu, (character) => `(?:\\${character}|${encodedPattern(character)})`);

/**
 * Writes a command with references to its secrets: in place of whole values, and of long ones wherever they stand.
 * `refer` gets a secret as it is written there, since a variable is encoded only in a table.
 */
export function referToSecrets(
  { options, input }: CurlValues,
  secrets: DetectedSecret[],
  refer: (secret: DetectedSecret) => string | undefined,
): CurlValues {
  const found = new Map(secrets.map((secret) => [secretKey(secret), secret]));
  const long = secrets
    .filter(({ value }) => value.length >= LONG)
    .slice(0, MOST_LONG)
    .sort((one, other) => other.value.length - one.value.length);
  const pattern = new RegExp(long.map(({ value }) => `(${patternOf(value)})`).join('|') || '(?!)', 'g');
  const within = (text: string): string =>
    aroundReferences(text, (piece) =>
      piece.replace(pattern, (value: string, ...groups: (string | undefined)[]) => {
        const secret = long[groups.findIndex((group) => group !== undefined)];
        return (secret && refer({ ...secret, value })) ?? value;
      }),
    );
  const change: ChangeValue = (value, label) => {
    const secret = found.get(value) ?? found.get(secretKey({ kind: 'field', label, value }));
    return (secret && refer(secret)) ?? within(value);
  };
  return {
    options: options.map((option) => {
      const value = mapCurlValues(option, change);
      // A cookie may hold the host's name, which is no secret in the address.
      const [host = ''] = (option.name === 'url' && /^(\w+:\/\/)?[^/?#]*/.exec(value)) || [];
      return { ...option, value: host + within(value.slice(host.length)) };
    }),
    input: input && 'text' in input ? { text: within(mapBodyValues(input.text, change)) } : input,
  };
}
