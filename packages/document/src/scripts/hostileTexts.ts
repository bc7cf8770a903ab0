/**
 * Builds texts by repetition that cost a parser or writer far more than their few lines of source
 * suggest. The short ones nest marks and brackets or let YAML aliases multiply, and are made on
 * load. The long ones are functions of a scale, so their text is made only on a call and times at
 * two scales can be compared. The fence helper ends without a line break, so callers that repeat
 * blocks add their own.
 */
const block = (yaml: string) => `\`\`\`pelm\n---\n${yaml}\n---\n\`\`\``;
/**
 * Gives a YAML list in brackets: `times('*a', 3)` is `[*a,*a,*a]`. The aliased table rows cut off
 * the first bracket because their list is already open.
 */
const times = (item: string, count: number) => `[${Array(count).fill(item).join(',')}]`;

/**
 * Level 0 holds nine letters and each later level nine aliases of the one before, so `a5` stands
 * for 9^6 = 531,441 letters. The order matters, as YAML wants an anchor before its aliases.
 */
const levels = Array.from({ length: 6 }, (_, level) => {
  return `    - &a${level} ${times(level === 0 ? 'x' : `*a${level - 1}`, 9)}`;
});

/** Short texts that would take seconds to read or save, or stand for megabytes; for tests and benches. */
export const hostileTexts: Readonly<Record<string, string>> = {
  'a letter between 20,000 asterisks': `${'*'.repeat(10_000)}a${'*'.repeat(10_000)}`,
  'emphasis nested 3,000 times': `${'*a '.repeat(3000)}b${' a*'.repeat(3000)}`,
  'a list nested 6,000 times': `${'1. '.repeat(6000)}a`,
  'a list of 300 levels': Array.from({ length: 300 }, (_, level) => `${'  '.repeat(level)}- a`).join('\n'),
  '10,000 nested brackets': `${'['.repeat(10_000)}a${']'.repeat(10_000)}`,
  'brackets over many lines of a quote': `> a\n>\n${'> [[[[[[[[[[\n'.repeat(1000)}> b`,
  'six levels of nine aliases': block(`type: codeBlock\nattrs:\n  body:\n${levels.join('\n')}`),
  'aliases of a long text': block(
    `type: codeBlock\nattrs:\n  meta: &a ${'x'.repeat(5000)}\n  body: ${times('*a', 2000)}`,
  ),
  'aliased table rows': block(
    `type: table\nrows: [&r {row: ${times('a', 500)}},${times('*r', 600).slice(1)}`,
  ),
};

/**
 * A count with a fraction is cut: at a scale of two, 800 * √2 gives 1131 levels.
 */
const many = (count: number, textOf: (index: number) => string) =>
  Array.from({ length: count }, (_, i) => textOf(i)).join('');

/** Documents that froze the window for up to a minute; with a `scale` of four, they are four times as long. */
export const longTexts: Readonly<Record<string, (scale: number) => string>> = {
  // Its length grows with the square of its levels.
  '800 nested list levels': (scale) => many(800 * Math.sqrt(scale), (level) => `${'  '.repeat(level)}- a\n`),
  '100,000 link definitions': (scale) =>
    many(100_000 * scale, (index) => `[a${index}]: http://a.test/${index}\n`),
  '20,000 unclosed blocks': (scale) => many(20_000 * scale, () => '```pelm\n---\n'),
  'a table of 50,000 headers': (scale) =>
    `${block(`type: headers-table\ncontent:\n  - type: table\n    rows:\n${many(50_000 * scale, (index) => `      - row: [X-Name-${index}, a value]\n`)}`)}\n`,
  '20,000 merge conflicts': (scale) => many(20_000 * scale, () => '<<<<<<< a\nb\n=======\nc\n>>>>>>> d\n'),
  'a list of 16,000 quotes': (scale) => many(16_000 * scale, () => '- > a\n'),
  'a paragraph of 6 MB': (scale) => 'words '.repeat(1_000_000 * scale),
  '64,000 variables in four paragraphs': (scale) => many(4 * scale, () => `${'{{a}} '.repeat(16_000)}\n\n`),
  '4,000 separators': (scale) => many(4000 * scale, () => `${block('type: request-separator')}\n\n`),
  '2,000 bodies of one request': (scale) =>
    `Text\n\n${many(2000 * scale, () => `${block('type: json_body')}\n\n`)}`,
};
