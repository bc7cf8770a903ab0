import { FAILSAFE_SCHEMA, load, Type } from 'js-yaml';
import { isScalar, parseDocument, visit } from 'yaml';

/** The keys below which a scalar is a text, as typed, even when it looks like a number. */
const textKeys = new Set(['content', 'row', 'text']);

/** Reads with the parser that writes documents; several times slower than the other, and keeps spellings. */
export function readExactYaml(text: string): unknown {
  const document = parseDocument(text, { logLevel: 'silent' });
  if (document.errors[0]) throw document.errors[0];
  visit(document, {
    Pair(_, pair) {
      if (!isScalar(pair.key) || !textKeys.has(String(pair.key.value))) return;
      visit(pair.value as Parameters<typeof visit>[0], {
        Map: () => visit.SKIP,
        Scalar(__, scalar) {
          if (typeof scalar.value !== 'number' && typeof scalar.value !== 'boolean') return;
          scalar.value = scalar.source ?? String(scalar.value);
        },
      });
    },
  });
  return document.toJS();
}

// Whether the text now being read holds a scalar that can't be told from its value, such as 1.10.
let hasOwnSpelling = false;

function note<Value>(source: string, value: Value): Value {
  if (String(value) !== source) hasOwnSpelling = true;
  return value;
}

function scalar(name: string, pattern: RegExp, construct: (source: string) => unknown) {
  return new Type(`tag:yaml.org,2002:${name}`, {
    kind: 'scalar',
    resolve: (source: unknown) => typeof source === 'string' && pattern.test(source),
    construct,
  });
}

// The fast parser's own number types take 0b101 for a number, which YAML 1.2 reads as text.
const schema = FAILSAFE_SCHEMA.extend({
  implicit: [
    new Type('tag:yaml.org,2002:null', {
      kind: 'scalar',
      resolve: (source: unknown) => source === null || /^(?:~|null|Null|NULL|)$/.test(String(source)),
      construct: () => null,
    }),
    scalar('bool', /^(?:true|True|TRUE|false|False|FALSE)$/, (source) =>
      note(source, source.toLowerCase() === 'true'),
    ),
    scalar('int', /^(?:[-+]?\d+|0o[0-7]+|0x[\da-fA-F]+)$/, (source) => note(source, Number(source))),
    scalar(
      'float',
      /^(?:[-+]?(?:\.\d+|\d+(?:\.\d*)?)(?:[eE][-+]?\d+)?|[-+]?\.(?:inf|Inf|INF)|\.(?:nan|NaN|NAN))$/,
      (source) => note(source, Number(source)),
    ),
  ],
});

// The fast parser takes a lone carriage return for a line break, and puts what follows an empty last item of an
// inner list into that list.
const misread = /\r|^[ -]*- *(?:#.*)?$/m;

/**
 * Reads the YAML of a block; throws the parser's error. A number or a truth value that stands where a text
 * belongs (`content`, `text` and the cells of a `row`) keeps its spelling, so that 1.10 keeps its last digit.
 */
export function readYaml(text: string): unknown {
  if (misread.test(text)) return readExactYaml(text);
  hasOwnSpelling = false;
  try {
    const value = load(text, { schema });
    if (!hasOwnSpelling) return value;
  } catch {
    // The exact parser decides whether this is an error.
  }
  return readExactYaml(text);
}
