import {
  childrenOf,
  credentialMask,
  findNodes,
  getTable,
  getValueAtPath,
  isReceivedSecret,
  isSecretName,
  keepLiteral,
  messageOf,
  type PelmBlock,
  type ReportEntry,
  type ResponseState,
  readableBody,
  readLeniently,
  readLiteral,
  referenceNames,
  replaceTemplateVariables,
  textOf,
  valueToText,
} from '@pelmor/sdk';
import { checks, isMissing, readOperator, type TestPattern } from './assertionOperators';

/** Fills `{{name}}`, and leaves what it doesn't know as written. */
export type Fill = (text: string) => string;
type ValueAt = (path: string) => unknown;

/**
 * Checks the rows of a section's assertion tables against the response. The first column names a value as
 * capture expressions do (`status`, `headers.content-type`, `body.items[0].id`, `time`), the second says what
 * it must be: `200`, `!= 0`, `< 500`, `contains abc`, `matches ^a`, `exists`. A row that can't be checked fails.
 */
export async function checkAssertions(
  section: PelmBlock,
  response: ResponseState,
  test: TestPattern,
  fill: Fill = (value) => value,
): Promise<ReportEntry[]> {
  const blocks = findNodes(section, 'assertions-table');
  if (blocks.length === 0) return [];
  const rows = getTable('assertions-table', section);
  const valueAt = createValueReader(response);
  const entries = blocks.filter(hasMisplacedRows).map(() => misplacedRows);
  for (const { key, value } of rows) entries.push(await checkRow(key, value, valueAt, fill, test));
  return entries;
}

const misplacedRows: ReportEntry = {
  type: 'assertion',
  passed: false,
  message: 'The assertions stand outside of a table. Write them as the rows of a "table" in its content',
};

/** Whoever writes by hand may put them where nobody reads them. */
const hasMisplacedRows = (block: PelmBlock): boolean =>
  childrenOf(block).length === 0 && Boolean(textOf(block) || block.attrs?.rows);

async function checkRow(
  key: string,
  cell: string,
  valueAt: ValueAt,
  fill: Fill,
  test: TestPattern,
): Promise<ReportEntry> {
  const writtenPath = key.replace(/^\{\{\s*(\$?res\..*?)\s*\}\}$/, '$1').replace(/^\$?res\./, '');
  const { operator, operand } = readOperator(cell);
  const entry = (path: string, expected: string) => ({
    type: 'assertion' as const,
    message: `${path} ${operator} ${expected}`.trim(),
    operator,
  });
  try {
    const path = fillCell(writtenPath, valueAt, fill);
    const expected = fillCell(operand, valueAt, fill);
    refuseEmptyOperand(operator, operand, expected);
    const actual = valueAt(path);
    const passed = (await checks[operator]?.(actual, expected, test)) ?? false;
    const names = path.split(/[.[]/).filter(isSecretName);
    if (names.length === 0) return { ...entry(path, expected), passed, actual, expected };
    // What a credential is compared with is one, too.
    const isSecret = !isMissing(actual) && names.some((name) => isReceivedSecret(name, actual));
    return { ...entry(path, operand), passed, actual: isSecret ? credentialMask : actual, expected: operand };
  } catch (error) {
    const failed = entry(writtenPath, operand);
    const reason = messageOf(error);
    return { ...failed, passed: false, message: `${failed.message}: ${reason}` };
  }
}

function fillCell(cell: string, valueAt: ValueAt, fill: Fill): string {
  const filled = fill(cell);
  const responseValues: Record<string, string> = {};
  const unresolved = referenceNames(filled).filter((name) => {
    const value = name.startsWith('$res.') ? valueAt(name.slice('$res.'.length)) : undefined;
    if (!isMissing(value)) responseValues[name] = keepLiteral(valueToText(value));
    return isMissing(value);
  });
  if (unresolved.length > 0)
    throw new Error(`no value for ${unresolved.map((name) => `\`${name}\``).join(', ')}`);
  return readLiteral(replaceTemplateVariables(filled, responseValues));
}

/** Every text contains and matches the empty one, and nearly every text differs from it. */
function refuseEmptyOperand(operator: string, operand: string, expected: string): void {
  if (expected !== '' || /exists$|^=/.test(operator) || (operator === '!=' && operand !== '')) return;
  const lack = operand === '' ? 'nothing stands behind the operator' : 'the value is empty';
  throw new Error(`${lack}. Operator and value belong in one cell, as in "${operator} 200"`);
}

function createValueReader(response: ResponseState): ValueAt {
  const { timing, bytesContent } = response;
  // A difference of two clock readings has a tail of digits that nobody can read.
  const measures = { time: Number(timing.duration.toFixed(1)), size: bytesContent };
  // The response isn't copied: a window decodes its body only when somebody reads it.
  const names = [...Object.keys(response), ...Object.keys(measures)].map((name) => name.toLowerCase());
  // Read and parsed once for all rows; the whole body is compared as it came.
  let whole: { body: unknown } | undefined;
  let parsed: { body: unknown } | undefined;
  return (path) => {
    const [first = ''] = path.split(/[.[]/);
    if (!names.includes(first.toLowerCase()))
      throw new Error(
        `the response has no "${first}". Begin with status, statusText, headers, body, contentType, url, time or size`,
      );
    if (path.split('.').includes('')) throw new Error(`a name in "${path}" is empty`);
    if (first.toLowerCase() !== 'body')
      return getValueAtPath(measures, path) ?? getValueAtPath(response, path);
    whole ??= { body: readableBody(response.body, response.contentType) };
    if (path === first) return getValueAtPath(whole, path);
    parsed ??= { body: readLeniently(whole.body) };
    return getValueAtPath(parsed, path);
  };
}
