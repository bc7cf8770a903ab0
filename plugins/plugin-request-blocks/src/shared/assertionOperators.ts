import { readLeniently, valueToText } from '@pelmor/sdk';

/** Runs an expression where it can be ended: some take years with a certain text, which the server chooses. */
export type TestPattern = (pattern: string, text: string) => Promise<boolean>;
type Check = (actual: unknown, expected: string, test: TestPattern) => boolean | Promise<boolean>;

export const PATTERN_LIMIT_MS = 1000;
export const tooSlow = () => new Error('the expression took longer than a second and was ended');

export const isMissing = (value: unknown) => value === undefined || value === null;
const text = (value: unknown) => (isMissing(value) ? '' : valueToText(value));
const compareNumbers =
  (holds: (actual: number | bigint, expected: number | bigint) => boolean): Check =>
  (actual, expected) =>
    text(actual).trim() !== '' && expected !== '' && holds(toNumber(text(actual)), toNumber(expected));

/** Long ids and amounts keep all of their digits; millions of them would take seconds. */
const toNumber = (written: string) =>
  /^\s*-?\d{1,10000}\s*$/.test(written) ? BigInt(written) : Number(written);

/** A number may be written as the response has it, 10.50 for 10.5, and JSON with other blanks and another order. */
function equals(actual: unknown, expected: string): boolean {
  if (isMissing(actual)) return expected === 'null';
  if (text(actual) === expected) return true;
  if (typeof actual === 'number') return expected !== '' && Number(expected) === actual;
  const wanted = /^[[{]/.test(expected) ? readLeniently(expected) : undefined;
  return typeof wanted === 'object' && text(inOrder(readLeniently(actual))) === text(inOrder(wanted));
}

function inOrder(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(inOrder);
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).map(([key, part]) => [key, inOrder(part)]);
  return Object.fromEntries(entries.sort(([left], [right]) => (String(left) < String(right) ? -1 : 1)));
}

/** How a value cell may begin; without one of these the value must be equal. Longer names stand first. */
export const checks: Record<string, Check> = {
  'not exists': isMissing,
  exists: (actual) => !isMissing(actual),
  'not contains': (actual, expected) => !text(actual).includes(expected),
  contains: (actual, expected) => text(actual).includes(expected),
  matches(actual, expected, test) {
    // What is wrong with an expression is told here, in the words of this program's own errors.
    new RegExp(expected);
    return test(expected, text(actual));
  },
  '!=': (actual, expected) => !equals(actual, expected) && text(actual) !== expected,
  '>=': compareNumbers((actual, expected) => actual >= expected),
  '<=': compareNumbers((actual, expected) => actual <= expected),
  '==': equals,
  '=': equals,
  '>': compareNumbers((actual, expected) => actual > expected),
  '<': compareNumbers((actual, expected) => actual < expected),
};

/** Splits a value cell as it was written. Once filled, a server's text could choose the comparison. */
export function readOperator(cell: string): { operator: string; operand: string } {
  const written = Object.keys(checks).find((name) => startsWithOperator(cell, name));
  if (written) return { operator: written, operand: cell.slice(written.length).trim() };
  return { operator: cell === '' ? 'exists' : '=', operand: cell };
}

function startsWithOperator(value: string, operator: string): boolean {
  if (!value.startsWith(operator)) return false;
  const rest = value.slice(operator.length);
  return !/\w$/.test(operator) || rest === '' || /^\s/.test(rest);
}
