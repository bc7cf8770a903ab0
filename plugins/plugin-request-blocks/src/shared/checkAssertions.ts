import {
  getTable,
  getValueAtPath,
  type PelmBlock,
  type ReportEntry,
  type ResponseState,
  readableBody,
  readLeniently,
  readLiteral,
  valueToText,
} from '@pelmor/sdk';

type Check = (actual: unknown, expected: string) => boolean;

const isMissing = (value: unknown) => value === undefined || value === null;
const text = (value: unknown) => (isMissing(value) ? '' : valueToText(value));
const compareNumbers =
  (holds: (actual: number | bigint, expected: number | bigint) => boolean): Check =>
  (actual, expected) =>
    text(actual).trim() !== '' && expected !== '' && holds(toNumber(text(actual)), toNumber(expected));

/** Long ids and amounts keep all of their digits. */
const toNumber = (written: string) => (/^\s*-?\d+\s*$/.test(written) ? BigInt(written) : Number(written));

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
const checks: Record<string, Check> = {
  'not exists': isMissing,
  exists: (actual) => !isMissing(actual),
  'not contains': (actual, expected) => !text(actual).includes(expected),
  contains: (actual, expected) => text(actual).includes(expected),
  matches: (actual, expected) => new RegExp(expected).test(text(actual)),
  '!=': (actual, expected) => !equals(actual, expected) && text(actual) !== expected,
  '>=': compareNumbers((actual, expected) => actual >= expected),
  '<=': compareNumbers((actual, expected) => actual <= expected),
  '==': equals,
  '=': equals,
  '>': compareNumbers((actual, expected) => actual > expected),
  '<': compareNumbers((actual, expected) => actual < expected),
};

/**
 * Checks the rows of a section's assertion tables against the response. The first column names a value as
 * capture expressions do (`status`, `headers.content-type`, `body.items[0].id`, `time`), the second says what
 * it must be: `200`, `!= 0`, `< 500`, `contains abc`, `matches ^a`, `exists`.
 */
export function checkAssertions(
  section: PelmBlock,
  response: ResponseState,
  fill: (text: string) => string = (value) => value,
): ReportEntry[] {
  const rows = getTable('assertions-table', section);
  if (rows.length === 0) return [];
  const body = readableBody(response.body, response.contentType);
  const source = { ...response, body, time: response.timing.duration, size: response.bytesContent };
  // Parsed once for all rows; the whole body is compared as it came.
  let parsed: { body: unknown } | undefined;
  const valueAt = (path: string) => {
    if (!/^body[.[]/.test(path)) return getValueAtPath(source, path);
    parsed ??= { body: readLeniently(body) };
    return getValueAtPath(parsed, path);
  };
  return rows.map(({ key, value }) => {
    const path = key.replace(/^\{\{\s*|\s*\}\}$/g, '').replace(/^\$?res\./, '');
    const actual = valueAt(path);
    const filled = readLiteral(fill(value)).trim();
    const written = Object.keys(checks).find((name) => startsWithOperator(filled, name));
    const operator = written ?? (filled === '' ? 'exists' : '=');
    const expected = written ? filled.slice(written.length).trim() : filled;
    const entry = { type: 'assertion' as const, message: `${path} ${operator} ${expected}`.trim(), operator };
    try {
      return { ...entry, passed: checks[operator]?.(actual, expected) ?? false, actual, expected };
    } catch (error) {
      return {
        ...entry,
        passed: false,
        message: `${entry.message}: ${error instanceof Error ? error.message : error}`,
      };
    }
  });
}

function startsWithOperator(value: string, operator: string): boolean {
  if (!value.startsWith(operator)) return false;
  const rest = value.slice(operator.length);
  return !/\w$/.test(operator) || rest === '' || /^\s/.test(rest);
}
