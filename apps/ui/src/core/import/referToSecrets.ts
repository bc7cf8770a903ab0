import { aroundReferences, encodeFormField, isSecretName } from '@pelmor/engine';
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
export const isLongSecret = ({ value }: DetectedSecret): boolean => value.length >= 12;
/** Each of them is looked for in the whole command. */
const MOST_LONG = 100;

/** A text as it stands, and URL-encoded in each of the usual ways. */
function writtenForms(text: string): string[] {
  // Half of a character can't be encoded.
  if (/\p{Surrogate}/u.test(text)) return [text];
  const forms = [text, encodeURI(text), encodeURIComponent(text), encodeFormField(text)];
  return [...new Set(forms.flatMap((form) => [form, form.replace(/%../g, (code) => code.toLowerCase())]))];
}

type Refer = (secret: DetectedSecret) => string | undefined;

/** Replaces secrets: `change` the whole values, and `within` the long ones wherever they stand. */
function replacing(
  secrets: DetectedSecret[],
  refer: Refer,
): { change: ChangeValue; within(text: string): string } {
  const found = new Map(secrets.map((secret) => [secretKey(secret), secret]));
  const long = secrets
    .filter(isLongSecret)
    .slice(0, MOST_LONG)
    .flatMap((secret) => writtenForms(secret.value).map((value) => ({ ...secret, value })))
    .sort((one, other) => other.value.length - one.value.length);
  const within = (text: string): string => {
    let changed = text;
    for (const secret of long) {
      const reference = changed.includes(secret.value) && refer(secret);
      if (reference)
        changed = aroundReferences(changed, (piece) => piece.replaceAll(secret.value, () => reference));
    }
    return changed;
  };
  const change: ChangeValue = (value, label, place) => {
    const secret = found.get(value) ?? found.get(secretKey({ kind: 'field', label, value }));
    // A field may be decoded here; the rest is searched as a whole.
    return (secret && refer(secret)) ?? (place === 'field' ? within(value) : value);
  };
  return { change, within };
}

/** What is left of a value once these secrets have left, and those that their names tell. */
export function leaving(secrets: DetectedSecret[]): ChangeValue {
  const { change } = replacing(secrets, () => '{{secret}}');
  return (value, name, place) => (isSecretName(name) ? '{{secret}}' : change(value, name, place));
}

/**
 * Writes a command with references to its secrets: in place of whole values, and of long ones wherever they stand.
 * `refer` gets a secret as it is written there, since a variable is encoded only in a table.
 */
export function referToSecrets(
  { options, input }: CurlValues,
  secrets: DetectedSecret[],
  refer: Refer,
): CurlValues {
  const { change, within } = replacing(secrets, refer);
  const leave = leaving(secrets);
  return {
    options: options.map((option) => {
      const value = mapCurlValues(option, change, leave);
      // A cookie may hold the host's name, which is no secret in the address.
      const [host = ''] = (option.name === 'url' && /^(\w+:\/\/)?[^/?#]*/.exec(value)) || [];
      return { ...option, value: host + within(value.slice(host.length)) };
    }),
    input: input && 'text' in input ? { text: within(mapBodyValues(input.text, change, leave)) } : input,
  };
}
