export type RegexTokenKind =
  'escape' | 'bracket' | 'group' | 'quantifier' | 'anchor' | 'alternation' | 'dot' | 'literal';

export interface RegexToken {
  kind: RegexTokenKind;
  text: string;
}

// In this order: what an earlier kind takes is never looked at by a later one.
const TOKENS: [kind: RegexTokenKind, pattern: string][] = [
  ['escape', '\\\\[^]'],
  // A "]" right after the opening belongs to the class; one that never closes runs to the end.
  ['bracket', '\\[\\^?\\]?(?:\\\\[^]|[^\\]\\\\])*(?:\\]|\\\\?$)'],
  ['group', '[()]'],
  ['quantifier', '[*+?]|\\{(?:\\\\[^]|[^}\\\\])*(?:\\}|\\\\?$)'],
  ['anchor', '[$^]'],
  ['alternation', '\\|'],
  ['dot', '\\.'],
  ['literal', '\\\\$|[^\\\\[(){}*+?^$.|]+|\\}'],
];
const PATTERN = new RegExp(TOKENS.map(([kind, pattern]) => `(?<${kind}>${pattern})`).join('|'), 'g');

/** Splits a regular expression for colouring; the texts, joined, give it back. */
export function tokenizeRegex(text: string): RegexToken[] {
  const tokens: RegexToken[] = [];
  for (const { 0: found, groups } of text.matchAll(PATTERN)) {
    const [kind] = TOKENS.find(([name]) => groups?.[name] !== undefined) ?? ['literal' as const];
    const last = tokens.at(-1);
    if (kind === 'literal' && last?.kind === 'literal') last.text += found;
    else tokens.push({ kind, text: found });
  }
  return tokens;
}

export function isValidRegex(text: string): boolean {
  try {
    new RegExp(text);
    return true;
  } catch {
    return false;
  }
}
