import type { ShellReader } from './ShellReader';

const escapes: Record<string, string> = {
  a: '\x07',
  b: '\b',
  e: '\x1b',
  E: '\x1b',
  f: '\f',
  n: '\n',
  r: '\r',
  t: '\t',
  v: '\v',
};

/** The text between `$'` and `'`. Bytes that follow each other make up UTF-8. */
function readEscapes(text: string): string {
  const sequence = /((?:\\x[\da-fA-F]{1,2}|\\[0-7]{1,3})+)|\\(?:u([\da-fA-F]{1,4})|U([\da-fA-F]{1,8})|(.))/gs;
  return text.replace(sequence, (whole, bytes?: string, short?: string, long?: string, letter?: string) => {
    if (letter) return escapes[letter] ?? (`\\'"?`.includes(letter) ? letter : whole);
    if (!bytes) return String.fromCodePoint(Math.min(Number.parseInt(short ?? long ?? '', 16), 0x10ffff));
    const codes = bytes.split('\\').slice(1);
    const values = codes.map((code) => Number(code.startsWith('x') ? `0${code}` : `0o${code}`));
    return new TextDecoder().decode(Uint8Array.from(values));
  });
}

/** It is more lenient than a shell in one way: `&`, `;`, `<` and `>` inside a word stay in it. */
export function readPosixWord(reader: ShellReader): string {
  let word = '';
  for (;;) {
    const start = reader.at;
    if (reader.take(/'/y)) word += reader.close(reader.take(/[^']*/y), /'/y);
    else if (reader.take(/\$'/y)) word += readWithEscapes(reader);
    else if (reader.take(/"/y)) word += readDoubleQuoted(reader);
    else if (reader.take(/\\\n/y)) continue;
    else
      word += reader.take(/\\(?![^\S\n]*(\n|$))./sy).slice(1) || readExpansion(reader) || readPlain(reader);
    if (reader.at === start) return word;
  }
}

const readExpansion = (reader: ShellReader): string =>
  reader.takeExpansion(/\$[A-Za-z_]\w*|\$\{[^{}\n]+\}|`[^`]*`/y);

const readPlain = (reader: ShellReader): string =>
  reader.take(/\{\{[^{}'"\n]*\}\}|[^\s'"\\$`;&|{]+|[${`]|&(?!&)|;(?=\w+=)/y);

function readWithEscapes(reader: ShellReader): string {
  const start = reader.at;
  while (reader.take(/[^'\\]+|\\.?/sy));
  return reader.close(readEscapes(reader.text.slice(start, reader.at)), /'/y);
}

function readDoubleQuoted(reader: ShellReader): string {
  let text = '';
  for (;;) {
    if (reader.take(/\\\n/y)) continue;
    const piece =
      reader.take(/\\["\\$`]/y).slice(1) ||
      reader.take(/\{\{[^{}"\\\n]*\}\}/y) ||
      readExpansion(reader) ||
      reader.take(/[^"\\$`{]+|[^"]/y);
    if (!piece) return reader.close(text, /"/y);
    text += piece;
  }
}
