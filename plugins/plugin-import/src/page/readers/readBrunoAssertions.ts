/*
 * Translates a list of assertions into rows of a path and an expectation such as `= 200`.
 * `readBrunoAssertions` joins operator and value into one text for `readExpectation` and gives the
 * left side to `readPath`. If either finds no counterpart, the assertion is dropped and its
 * expression is named in a single note at the end.
 */
import type { Row } from '../Collection';
import { lookUp, recordsOf, rowOf, textOf } from './values';

const comparisons: Record<string, string> = {
  eq: '=',
  neq: '!=',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  contains: 'contains',
  notContains: 'not contains',
  matches: 'matches',
};
const withoutOperand: Record<string, string> = {
  isDefined: 'exists',
  isUndefined: 'not exists',
  isNull: '= null',
};
const otherOperator = /^(in|notIn|notMatches|startsWith|endsWith|between|length|is[A-Z]\w+)$/;

function readExpectation(text: string): string | undefined {
  const [word = ''] = text.split(' ', 1);
  // Operators without a counterpart, such as `in`, give `undefined` here. Otherwise they would be
  // taken for part of the value below.
  if (otherOperator.test(word)) return lookUp(withoutOperand, word);
  const operator = lookUp(comparisons, word);
  const operand = operator ? text.slice(word.length).trim() : text;
  if (operand === 'undefined') return operator === '!=' ? 'exists' : 'not exists';
  // Quotes around the operand go, so `eq "ok"` gives `= ok`; slashes go only for `matches`. A text
  // without an operator is compared as a whole: `200` gives `= 200`.
  const plain = operand.replace(operator === 'matches' ? /^(["'/])(.*)\1$/ : /^(["'])(.*)\1$/, '$2');
  return `${operator ?? '='} ${plain}`.trim();
}

/** Anything else is a piece of JavaScript. */
function readPath(expression: string): string | undefined {
  const path = expression
    .replace(/\[(["'])([\w-]+)\1\]/g, '.$2')
    .replace(/^res\.responseTime$/, 'res.time')
    .match(/^res\.((?:status|statusText|time|headers|body)(?:\.[\w-]+|\[\d+\])*)$/)?.[1];
  return path?.endsWith('.length') ? undefined : path;
}

export function readBrunoAssertions(assertions: unknown, notes: string[]): Row[] {
  const left = new Set<string>();
  const rows = recordsOf(assertions).flatMap((assertion) => {
    const row = rowOf(assertion);
    const expression = (row.key || textOf(assertion.expression)).trim();
    const key = readPath(expression);
    const value = readExpectation(`${textOf(assertion.operator)} ${row.value}`.trim());
    if (key && value) return { key, value, isOff: row.isOff };
    left.add(expression);
    return [];
  });
  if (left.size > 0) notes.push(`Assertions without a counterpart were left out: ${[...left].join(', ')}.`);
  return rows;
}
