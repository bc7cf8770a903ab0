// A table encodes and trims its rows, and sends those of one key together. These say where that gives the text again.

export type Field = [key: string, value: string];

/** Changes a text, except its `{{name}}` references. */
export const aroundReferences = (text: string, change: (piece: string) => string): string =>
  text
    .split(/(\{\{[^{}]+\}\})/)
    .map((piece, index) => (index % 2 ? piece : change(piece)))
    .join('');

export function splitAtFirst(text: string, separator: string): [string, string | undefined] {
  const at = text.indexOf(separator);
  return at === -1 ? [text, undefined] : [text.slice(0, at), text.slice(at + 1)];
}

export const fitsCell = (text: string): boolean => text === text.trim() && !/[^\P{Cc}\n\t]/u.test(text);

interface Encoding {
  separator: string;
  encode(text: string): string;
  decode(text: string): string;
}

function readFields(text: string, { separator, encode, decode }: Encoding): Field[] | undefined {
  const read = (written: string) => {
    const plain = aroundReferences(written, decode);
    return fitsCell(plain) && aroundReferences(plain, encode) === written ? plain : undefined;
  };
  const fields: Field[] = [];
  const keys = new Set<string>();
  try {
    for (const pair of text.split(separator)) {
      const [key, value] = splitAtFirst(pair, '=').map((part) => (part === undefined ? part : read(part)));
      if (!key || value === undefined || (keys.has(key) && fields.at(-1)?.[0] !== key)) return undefined;
      keys.add(key);
      fields.push([key, value]);
    }
  } catch {
    // A `%` that encodes nothing.
    return undefined;
  }
  return fields;
}

export const queryFields = (text: string) =>
  readFields(text, { separator: '&', encode: encodeURIComponent, decode: decodeURIComponent });

export const encodeFormField = (text: string): string =>
  new URLSearchParams([['', text]]).toString().slice(1);

export const formFields = (text: string) =>
  readFields(text, {
    separator: '&',
    encode: encodeFormField,
    decode: (value) => decodeURIComponent(value.replaceAll('+', ' ')),
  });

export const cookieFields = (text: string) =>
  readFields(text, { separator: '; ', encode: String, decode: String });
