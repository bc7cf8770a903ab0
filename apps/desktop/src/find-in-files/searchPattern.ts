import type { SearchFlags } from '@pelmor/contract';

export type SearchQuery = SearchFlags & {
  query: string;
  /** A blank also finds the line break of a folded text. */
  findsFolds?: boolean;
};

/** The writer of documents folds their prose, where its author typed a blank. */
export const queryFor = (search: SearchQuery, isDocument: boolean): SearchQuery =>
  isDocument && !search.useRegex && /^[^\n]* [^\n]*$/.test(search.query)
    ? { ...search, findsFolds: true, useMultiline: true }
    : search;

/** A match in a text. `lines` are the whole lines that it touches, and `index` counts from their start. */
export interface Found {
  line: number;
  lines: string;
  index: number;
  length: number;
}

/** Where a match lies in a text, and what takes its place. */
export interface Edit {
  start: number;
  end: number;
  text: string;
}

const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** The query as an expression that ripgrep and JavaScript read alike. A typed line break also finds CR LF. */
export const patternOf = ({ query, useRegex, findsFolds }: SearchQuery): string => {
  const pattern = (useRegex ? query : escapeRegExp(query)).replace(/\r?\n/g, '\\r?\\n');
  return findsFolds ? pattern.replaceAll(' ', '(?: |\\r?\\n[ \\t]*)') : pattern;
};

const WORD = '[\\p{L}\\p{N}_]';

/** For where ripgrep can't be started. As there, a whole word is what has no letter on either side, "-v" too. */
export function buildSearchRegex(search: SearchQuery): RegExp {
  const flags = search.matchCase ? 'gm' : 'gim';
  const pattern = patternOf(search);
  if (!search.matchWholeWord) return new RegExp(pattern, flags);
  try {
    return new RegExp(`(?<!${WORD})(?:${pattern})(?!${WORD})`, `${flags}u`);
  } catch {
    // The Unicode mode refuses needless escapes, such as "\-".
    return new RegExp(`(?<!\\w)(?:${pattern})(?!\\w)`, flags);
  }
}

export const expandReplacement = (
  replacement: string,
  useRegex: boolean,
  groups: (string | undefined)[],
): string =>
  useRegex ? replacement.replace(/\$(\d+)/g, (_, number) => groups[Number(number)] ?? '') : replacement;

/** Throws the compiler's message for a query that is no expression. */
export function checkQuery({ query, useRegex }: SearchQuery): void {
  if (useRegex) new RegExp(query);
}
