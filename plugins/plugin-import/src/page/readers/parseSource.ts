import { CORE_SCHEMA, load, Type, YAMLException } from 'js-yaml';
import { visit } from 'jsonc-parser';

/** An integer that a number would round, such as a 64-bit id, becomes a text between two signs of this kind. */
const EXACT = '\uE000';

function readInteger(digits: string): number | string {
  const value = Number(digits);
  return Number.isSafeInteger(value) ? value : EXACT + digits.replace('+', '') + EXACT;
}

/** Gives such integers their digits back, in a text or in JSON. */
export const withIntegers = (text: string): string =>
  text.includes(EXACT) ? text.replace(/("?)\uE000(-?\d+)\uE000\1/g, '$2') : text;

// Without dates, which would come back as other texts, and with `<<`.
const schema = CORE_SCHEMA.extend({
  implicit: [
    new Type('tag:yaml.org,2002:merge', { kind: 'scalar', resolve: (key) => key === '<<' }),
    new Type('tag:yaml.org,2002:int', {
      kind: 'scalar',
      resolve: (text) => /^[-+]?\d+$/.test(text),
      construct: readInteger,
    }),
  ],
});

/** Aliases and references let a few lines stand for billions of values, or for themselves. */
export function isLargerThan(value: unknown, limit: number): boolean {
  const waiting = [value];
  for (let size = 0; size <= limit; ) {
    if (waiting.length === 0) return false;
    const next = waiting.pop();
    if (typeof next === 'string') size += next.length;
    if (typeof next !== 'object' || next === null) continue;
    for (const [key, inner] of Object.entries(next)) {
      size += key.length;
      waiting.push(inner);
    }
  }
  return true;
}

const longInteger = /(?<![\w.+-])-?[1-9]\d{15,}(?![\d.eE])/g;

/** Where the text that begins at a quote ends. An expression would take seconds for one with many escaped quotes. */
function endOfText(json: string, start: number): number {
  for (let end = json.indexOf('"', start + 1); end > 0; end = json.indexOf('"', end + 1)) {
    let before = end;
    while (json[before - 1] === '\\') before -= 1;
    if ((end - before) % 2 === 0) return end + 1;
  }
  return json.length;
}

function markLongIntegers(json: string): string {
  let marked = '';
  for (let at = 0; at < json.length; ) {
    const quote = json.indexOf('"', at);
    const start = quote < 0 ? json.length : quote;
    marked += json.slice(at, start).replace(longInteger, (digits) => JSON.stringify(readInteger(digits)));
    at = endOfText(json, start);
    marked += json.slice(start, at);
  }
  return marked;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(/[\s:,[]-?\d{16}/.test(text) ? markLongIntegers(text) : text);
  } catch {
    // The browser's own message often has no line, and quotes text that may be secret.
    let line: number | undefined;
    const onError = (_code: unknown, _offset: number, _length: number, index: number) => {
      line ??= index + 1;
    };
    visit(text, { onError }, { disallowComments: true });
    throw new Error(`The JSON is broken at line ${line ?? 1}.`);
  }
}

function parseYaml(text: string): unknown {
  try {
    const value = load(text, { schema });
    if (!text.includes('*') || !isLargerThan(value, 20 * text.length + 1_000_000)) return value;
  } catch (failure) {
    if (!(failure instanceof YAMLException)) throw failure;
    throw new Error(`The YAML is broken at line ${(failure.mark?.line ?? 0) + 1}: ${failure.reason}.`);
  }
  throw new Error('The aliases (*name) in it repeat each other without end.');
}

export function parseSource(source: string): unknown {
  const text = source.replace(/^\uFEFF/, '');
  return /^\s*(\{\s*"|\[)/.test(text) ? parseJson(text) : parseYaml(text);
}
