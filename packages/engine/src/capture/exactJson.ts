import { parse, stringify } from 'lossless-json';

const exactly = {
  parseNumber: exactNumber,
  onDuplicateKey: ({ newValue }: { newValue: unknown }) => newValue,
};

/** Sixteen digits are the shortest whole number that a double may round. */
const longNumber = /\d{16}/;

const DEEPEST = 100_000;

/** A server's 10 MB of opening brackets would take seconds to parse. */
function isTooDeep(text: string): boolean {
  let depth = 0;
  for (let index = 0; index < text.length && depth <= DEEPEST; index++) {
    const sign = text[index];
    if (sign === '[' || sign === '{') depth++;
    else if (sign === ']' || sign === '}') depth--;
    else if (sign === '"')
      while (++index < text.length && text[index] !== '"') if (text[index] === '\\') index++;
  }
  return depth > DEEPEST;
}

/** JSON whose whole numbers beyond the safe range come back as BigInt, so that long ids keep every digit. */
export function parseExactJson(text: string): unknown {
  if (text.length > 1_000_000 && isTooDeep(text)) throw new SyntaxError('The JSON is nested too deeply.');
  return longNumber.test(text) ? parse(text, undefined, exactly) : JSON.parse(text);
}

export function stringifyExactJson(value: unknown, space?: number): string {
  return holdsBigInt(value) ? (stringify(value, undefined, space) ?? '') : JSON.stringify(value, null, space);
}

/** A server's number of millions of digits would take seconds, so it becomes infinite, as everywhere in JSON. */
function exactNumber(digits: string): number | bigint {
  const value = Number(digits);
  return /^-?\d{1,10000}$/.test(digits) && !Number.isSafeInteger(value) ? BigInt(digits) : value;
}

function holdsBigInt(value: unknown): boolean {
  if (typeof value === 'bigint') return true;
  return typeof value === 'object' && value !== null && Object.values(value).some(holdsBigInt);
}
