export interface FindQuery {
  term: string;
  matchCase: boolean;
  matchWholeWord: boolean;
  useRegex: boolean;
}

export interface TextRange {
  from: number;
  to: number;
}

/** What the find bar looks for; null while it is closed or empty. */
export function openQuery(bar: FindQuery & { isOpen: boolean }): FindQuery | null {
  const { isOpen, term, matchCase, matchWholeWord, useRegex } = bar;
  return isOpen && term ? { term, matchCase, matchWholeWord, useRegex } : null;
}

export const isSameQuery = (one: FindQuery | null, other: FindQuery | null): boolean =>
  JSON.stringify(one) === JSON.stringify(other);

export const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

function buildFindRegex({ term, matchCase, useRegex }: FindQuery): RegExp | null {
  try {
    return term ? new RegExp(useRegex ? term : escapeRegExp(term), matchCase ? 'g' : 'gi') : null;
  } catch {
    return null;
  }
}

const regexes = new WeakMap<FindQuery, RegExp | null>();
const WORD_CHARACTER = /[\p{L}\p{N}_]/u;

/**
 * The one matcher for prose, code and previews. `before` and `after` are the characters around the text, where it is
 * only a piece of its line.
 */
export function findInText(text: string, query: FindQuery, before = '', after = ''): TextRange[] {
  if (!regexes.has(query)) regexes.set(query, buildFindRegex(query));
  const regex = regexes.get(query);
  const ranges: TextRange[] = [];
  for (let found = regex?.exec(text); regex && found; found = regex.exec(text)) {
    const [from, to] = [found.index, regex.lastIndex];
    const isInWord =
      query.matchWholeWord && WORD_CHARACTER.test((text[from - 1] ?? before) + (text[to] ?? after));
    if (from === to || isInWord) regex.lastIndex = from + 1;
    else ranges.push({ from, to });
  }
  return ranges;
}
