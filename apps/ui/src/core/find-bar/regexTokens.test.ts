/*
 * Checks how expressions split into coloured tokens, and which of them can be built.
 */
import { expect, test } from 'vitest';
import { isValidRegex, tokenizeRegex } from './regexTokens';

// Each token is written as its kind and text. Unclosed brackets and braces still take the rest of
// the text, while stray closing ones stay literal.
test.each([
  ['a[b-]c', 'literal a, bracket [b-], literal c'],
  ['[]a]', 'bracket []a]'],
  ['[^]]', 'bracket [^]]'],
  ['[a\\]b]c', 'bracket [a\\]b], literal c'],
  ['\\d+?', 'escape \\d, quantifier +, quantifier ?'],
  ['x{2,3}', 'literal x, quantifier {2,3}'],
  ['(?:a|b)', 'group (, quantifier ?, literal :a, alternation |, literal b, group )'],
  ['^.$', 'anchor ^, dot ., anchor $'],
  ['[abc', 'bracket [abc'],
  ['x{2', 'literal x, quantifier {2'],
  ['a]b}', 'literal a]b}'],
  ['a\\', 'literal a\\'],
  ['', ''],
])('%s is coloured as %s', (text, tokens) => {
  expect(
    tokenizeRegex(text)
      .map(({ kind, text }) => `${kind} ${text}`)
      .join(', '),
  ).toBe(tokens);
});

// An empty expression builds, so an empty field counts as valid.
test('an expression that cannot be built is told apart', () => {
  expect(['a+', '(', ''].map(isValidRegex)).toEqual([true, false, true]);
});
