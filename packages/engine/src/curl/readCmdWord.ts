import type { ShellReader } from './ShellReader';

/** Not `%C3%`, which is half of an encoded letter. */
const variable = /%(?![\dA-F]{2}%)[A-Z_][A-Z_\d]*%/y;

/**
 * A word for Windows' `cmd`, which first takes the carets away, except between its quotes. The program then reads what
 * is left by rules of its own: `\"` is a quote, and so is `""` between quotes.
 */
export function readCmdWord(reader: ShellReader): string {
  // Browsers double every backslash, though the program keeps those that stand before no quote.
  const isFromBrowser = reader.isAt(/\^"/y);
  let word = '';
  let isQuoted = false;
  let isQuotedForCmd = false;
  const takeQuote = (): boolean => {
    const quote = reader.take(isQuotedForCmd ? /"/y : /\^?"/y);
    if (quote === '"') isQuotedForCmd = !isQuotedForCmd;
    return quote !== '';
  };
  for (;;) {
    const start = reader.at;
    // Behind a line that goes on, a further line break is part of the word.
    if (reader.take(/\^[^\S\n]*\n/y)) {
      word += reader.take(/\n/y);
      continue;
    }
    const backslashes = reader.take(isQuotedForCmd ? /\\+/y : /(\^?\\)+/y).replaceAll('^', '');
    const half = backslashes.slice(0, backslashes.length / 2);
    const isOdd = backslashes.length % 2 === 1;
    if (takeQuote()) {
      word += half;
      if (isOdd || (isQuoted && takeQuote())) word += '"';
      else isQuoted = !isQuoted;
    } else if (backslashes) {
      word += isFromBrowser && (!isOdd || reader.isAt(/\^?[$`]/y)) ? half : backslashes;
    } else if (reader.isAt(variable)) {
      word += reader.take(variable);
      reader.hasExpansions = true;
    } else {
      word += isQuotedForCmd ? reader.take(/\^/y) : reader.take(/\^\S?/y).slice(1);
      word += reader.take(isQuoted ? /[^"\\%^]+|%/y : /\{\{[^{}"\n]*\}\}|[^\s"\\%^&|{]+|[%{]|&(?![&\s]|$)/y);
    }
    if (reader.at === start) break;
  }
  if (isQuoted) reader.hasUnclosedQuote = true;
  return word;
}
