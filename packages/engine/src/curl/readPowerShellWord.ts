import type { ShellReader } from './ShellReader';

const escapes: Record<string, string> = { 0: '\0', n: '\n', r: '\r', t: '\t' };

export function readPowerShellWord(reader: ShellReader): string {
  let word = '';
  for (;;) {
    const start = reader.at;
    const hereString = reader.take(/@["']\n/y);
    if (hereString) word += readHereString(reader, hereString.charAt(1));
    else if (reader.take(/'/y))
      word += reader.close(reader.take(/[^']*(''[^']*)*/y).replaceAll("''", "'"), /'/y);
    else if (reader.take(/"/y)) word += readDoubleQuoted(reader);
    else
      word +=
        readEscape(reader) ||
        readExpansion(reader) ||
        reader.take(/\{\{[^{}'"\n]*\}\}|[^\s'"$`;&|{@]+|[${@]|&(?!&)|;(?=\w+=)/y);
    if (reader.at === start) return withoutBackslashes(word);
  }
}

function readHereString(reader: ShellReader, quote: string): string {
  const end = reader.text.indexOf(`\n${quote}@`, reader.at);
  const text = reader.text.slice(reader.at, end < 0 ? undefined : end);
  reader.at += text.length;
  if (quote === '"' && text.includes('$')) reader.hasExpansions = true;
  return reader.close(text, /\n["']@/y);
}

function readDoubleQuoted(reader: ShellReader): string {
  let text = '';
  for (;;) {
    const piece =
      // PowerShell itself would end the text at a `\"`, which nobody means.
      reader.take(/\\"/y) ||
      reader.take(/""/y).slice(1) ||
      readEscape(reader) ||
      reader.take(/\{\{[^{}"`\n]*\}\}/y) ||
      readExpansion(reader) ||
      reader.take(/[^"\\$`{]+|[^"]/y);
    if (!piece) return reader.close(text, /"/y);
    text += piece;
  }
}

function readEscape(reader: ShellReader): string {
  const letter = reader.take(/`(?![^\S\n]*(\n|$))./sy).slice(1);
  return escapes[letter] ?? letter;
}

const readExpansion = (reader: ShellReader): string =>
  reader.takeExpansion(/\$(env:)?[A-Za-z_]\w*|\$\{[^{}\n]+\}/y);

/** Older versions hand on only the quotes behind a backslash, so people write one before each. */
function withoutBackslashes(word: string): string {
  const isBare = (quote: string) => quote.length % 2 === 1;
  // A long row of backslashes would be searched from each of them.
  if (word.match(/(?<!\\)\\*"/g)?.some(isBare)) return word;
  return word.replace(/(?<!\\)(\\*)\\"/g, (_, others: string) => `${others.slice(others.length / 2)}"`);
}
