import { FAILSAFE_SCHEMA, load, Type } from 'js-yaml';

// The headless reader loads with the command line, where the parser that writes documents would cost a fifth of
// the start. This one needs the help below to read as YAML 1.2 says.

/** Attributes that name a block. Written by hand, such a name may look like a number. */
export const nameAttributes = ['uid', 'blockUid', 'sectionUid', 'requestUid', 'label'] as const;

/** The keys below which a scalar is a text, as typed, even when it looks like a number. */
const textKeys = new Set(['content', 'row', 'text', ...nameAttributes]);

/** A scalar that can't be told from its value, such as 1.10. */
class Spelled {
  constructor(
    readonly source: string,
    readonly value: unknown,
  ) {}
  // As a key it reads as its value; without a tag of its own the parser would name the key "[object Object]".
  get [Symbol.toStringTag]() {
    return 'Spelled';
  }
  toString() {
    return String(this.value);
  }
}

let hasSpelled = false;

function scalar(name: string, pattern: RegExp, read: (source: string) => unknown) {
  return new Type(`tag:yaml.org,2002:${name}`, {
    kind: 'scalar',
    resolve: (source: unknown) => typeof source === 'string' && pattern.test(source),
    construct(source: string) {
      const value = read(source);
      if (String(value) === source) return value;
      hasSpelled = true;
      return new Spelled(source, value);
    },
  });
}

// The parser's own number types take 0b101 for a number, which YAML 1.2 reads as text.
const schema = FAILSAFE_SCHEMA.extend({
  implicit: [
    new Type('tag:yaml.org,2002:null', {
      kind: 'scalar',
      resolve: (source: unknown) => source === null || /^(?:~|null|Null|NULL|)$/.test(String(source)),
      construct: () => null,
    }),
    scalar('bool', /^(?:true|True|TRUE|false|False|FALSE)$/, (source) => source.toLowerCase() === 'true'),
    scalar('int', /^(?:[-+]?\d+|0o[0-7]+|0x[\da-fA-F]+)$/, Number),
    scalar('float', /^[-+]?(?:\.\d+|\d+(?:\.\d*)?)(?:[eE][-+]?\d+)?$/, Number),
  ],
});

const emptyItem = /^( *(?:- +)*-)(?= *$| +#)/;

/**
 * The parser puts what follows an empty last item of an inner list into that list. Such an item gets a word that
 * `settle` takes out again, also where the line turns out to be part of a text.
 */
function fillEmptyItems(text: string, word: string): string {
  const lines = text.split('\n');
  let next = '';
  for (let index = lines.length - 1; index >= 0; index--) {
    const line = lines[index] ?? '';
    const item = emptyItem.exec(line)?.[1];
    if (item !== undefined && next.search(/[^ ]|$/) < item.length)
      lines[index] = `${item} ${word}${line.slice(item.length)}`;
    if (line.trim() !== '') next = line;
  }
  return lines.join('\n');
}

function settle(value: unknown, isText: boolean, word: string | undefined): unknown {
  if (value instanceof Spelled) return isText ? value.source : value.value;
  if (typeof value === 'string') {
    if (!word || !value.includes(word)) return value;
    return value === word ? null : value.replaceAll(` ${word}`, '');
  }
  if (Array.isArray(value)) return value.map((item) => settle(item, isText, word));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, settle(item, textKeys.has(key), word)]),
  );
}

/** How many times its own length a text may stand for: a few lines whose aliases repeat each other make billions. */
const mostGrowth = 10;
/** What a value counts beside its letters: in the editor, even an empty one may become several nodes. */
const valueSize = 8;

/** Whoever reads a value walks through each of its aliases anew. */
function refuseEndless(value: unknown, textLength: number): void {
  const counts = new Map<object, number>();
  const count = (part: unknown): number => {
    if (typeof part !== 'object' || part === null) return valueSize + String(part).length;
    const known = counts.get(part);
    if (known !== undefined) return known;
    // Until it is counted, only a part of its own leads back to it.
    counts.set(part, Number.POSITIVE_INFINITY);
    const total = Object.entries(part).reduce(
      (sum, [key, child]) => sum + (Array.isArray(part) ? 0 : key.length) + count(child),
      valueSize,
    );
    counts.set(part, total);
    return total;
  };
  if (count(value) > mostGrowth * textLength)
    throw new Error('The aliases (*name) in it repeat each other without end');
}

/** The parser names a key that is itself a mapping "[object Object]". */
function holdsMappingAsKey(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return '[object Object]' in value || Object.values(value).some(holdsMappingAsKey);
}

/**
 * Reads the YAML of a block; throws the parser's error. A number or a truth value that stands where a text
 * belongs (`content`, `text`, the cells of a `row`, names) keeps its spelling, so that 1.10 keeps its last digit.
 */
export function readYaml(text: string): unknown {
  hasSpelled = false;
  let word: string | undefined;
  if (/^[ -]*-(?: *$| +#)/m.test(text)) {
    word = 'PELMEMPTY';
    while (text.includes(word)) word += 'X';
  }
  const value = load(word ? fillEmptyItems(text, word) : text, { schema });
  const anchor = text.indexOf('&');
  if (anchor >= 0 && text.includes('*', anchor)) refuseEndless(value, text.length);
  // {{name}} without quotes is YAML for a mapping in a mapping, and would not come back as the text that is meant.
  if (text.includes('{{') && holdsMappingAsKey(value)) throw new Error('{{…}} stands outside quotes');
  return hasSpelled || word ? settle(value, false, word) : value;
}
