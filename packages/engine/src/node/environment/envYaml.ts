import { isRecord, messageOf } from '@pelmor/contract';

// Environment files are held as maps: a plain object would move names that look like numbers to the front.
export type Mapping = Map<string, unknown>;

export const isMapping = (value: unknown): value is Mapping => value instanceof Map;

export class YamlProblem extends Error {
  constructor(
    reason: string,
    readonly line: number,
    readonly column: number,
  ) {
    super(`${reason} at line ${line}, column ${column}`);
  }
}

/** A text that git has left in two versions. */
class MergeConflict extends YamlProblem {
  constructor(line: number) {
    super('Merge conflicts', line, 1);
  }
}

/** A sentence without its end, which others go on with. */
export const describeUnreadable = (path: string, error: unknown): string =>
  error instanceof MergeConflict
    ? `${path} has merge conflicts, from line ${error.line}`
    : `${path} can't be read: ${messageOf(error).replace(/\.$/, '')}`;

/** A copy in which nothing is shared: the places that a file fills by an alias are one object, and would all change. */
export function copyMapping(mapping: Mapping): Mapping {
  return new Map([...mapping].map(([key, value]) => [key, copyValue(value)]));
}

function copyValue(value: unknown): unknown {
  if (isMapping(value)) return copyMapping(value);
  return Array.isArray(value) ? value.map(copyValue) : value;
}

const needsQuotes = (start: string) => `A value that begins with ${start} needs quotes`;

/** What the parser quotes of a file may be part of a password. */
const withoutQuotation = (message: string) => message.replace(/(?<=\w): .+|\s(\\.+|!\S+)/gs, '');

/** Mappings come back as maps whose keys are texts; a text that isn't valid YAML throws a `YamlProblem`. */
export async function parseEnvYaml(text: string): Promise<unknown> {
  const { isCollection, isMap, isScalar, LineCounter, parseDocument, Scalar, visit } = await import('yaml');
  const lineCounter = new LineCounter();
  // The library's pretty errors quote the line, which may hold a secret.
  const document = parseDocument(text, { lineCounter, merge: true, prettyErrors: false });
  const [error] = document.errors;
  if (error) {
    // The parser's message would speak of keys, and of a line further down.
    const conflict = text.split('\n').findIndex((line) => line.startsWith('<<<<<<< '));
    if (conflict >= 0) throw new MergeConflict(conflict + 1);
    const { line, col } = lineCounter.linePos(error.pos[0]);
    const start =
      /^Block scalar header.*: (.)/.exec(error.message)?.[1] ??
      /:\s*(\{\{)/.exec(text.split('\n')[line - 1] ?? '')?.[1];
    throw new YamlProblem(start ? needsQuotes(start) : withoutQuotation(error.message), line, col);
  }
  visit(document, {
    Alias(_key, alias, ancestors) {
      // It would make the tree endless.
      const anchored = ancestors.findLast((node) => isCollection(node) && node.anchor === alias.source);
      if (!anchored || anchored !== alias.resolve(document)) return;
      const { line, col } = lineCounter.linePos(alias.range?.[0] ?? 0);
      throw new YamlProblem('An alias refers to what contains it', line, col);
    },
    Map(key, { flow, items, range }) {
      // {{name}} without quotes reads as a mapping whose only key is a mapping.
      const [first] = items;
      const isReference = flow && items.length === 1 && isMap(first?.key) && !first.value;
      if (key !== 'key' && isReference && range) return new Scalar(text.slice(range[0], range[1]));
    },
    Pair(_key, pair) {
      const { key } = pair;
      if (!isScalar(key)) pair.key = new Scalar(String(key ?? ''));
      else if (typeof key.value !== 'string') key.value = key.source ?? '';
    },
    Scalar(key, scalar) {
      // 0123, 1.10 and numbers of many digits would come back as other texts, so they stay as they are written.
      const isNumber = key !== 'key' && typeof scalar.value === 'number';
      if (isNumber && scalar.source !== undefined && String(scalar.value) !== scalar.source) {
        scalar.value = scalar.source;
      }
    },
  });
  try {
    return document.toJS({ mapAsMap: true });
  } catch (failure) {
    const name = /^Unresolved alias.*?: (.*)$/s.exec(messageOf(failure))?.[1];
    if (name === undefined) throw failure;
    const { line, col } = lineCounter.linePos(text.indexOf(`*${name}`));
    throw new YamlProblem(needsQuotes('*'), line, col);
  }
}

/** With the comments of `previous`, the file's text until now. */
export async function stringifyEnvYaml(tree: Mapping, previous = ''): Promise<string> {
  const { Document } = await import('yaml');
  const document = new Document(tree, { aliasDuplicateObjects: false });
  if (previous.includes('#')) (await import('./yamlComments')).carryComments(previous, document);
  return document.toString({
    lineWidth: 0,
    defaultStringType: 'QUOTE_DOUBLE',
    defaultKeyType: 'PLAIN',
    doubleQuotedMinMultiLineLength: Number.POSITIVE_INFINITY,
  });
}

/** A deep copy of maps as plain records, which is what pages and plugins work with. */
export function toRecord(mapping: Mapping): Record<string, unknown> {
  return Object.fromEntries([...mapping].map(([key, value]) => [key, toPlainValue(value)]));
}

export function toPlainValue(value: unknown): unknown {
  if (isMapping(value)) return toRecord(value);
  return Array.isArray(value) ? value.map(toPlainValue) : value;
}

/**
 * A deep copy of a record as maps. Names that look like numbers have lost their place in a record, so they take
 * the one that they have in `previous`, the file's content until now.
 */
export function toMapping(record: object, previous?: unknown): Mapping {
  const before = isMapping(previous) ? previous : new Map<string, unknown>();
  const entries: [string, unknown][] = Object.entries(record).map(([key, value]) => [
    key,
    isRecord(value) ? toMapping(value, before.get(key)) : value,
  ]);
  const numbers = new Map(entries.filter(([key]) => looksLikeNumber(key)));
  if (numbers.size === 0) return new Map(entries);

  const arranged = entries.filter(([key]) => !looksLikeNumber(key));
  let place = 0;
  for (const key of before.keys()) {
    const value = numbers.get(key);
    if (numbers.delete(key)) arranged.splice(place++, 0, [key, value]);
    else place = arranged.findIndex(([name]) => name === key) + 1 || place;
  }
  return new Map([...arranged, ...numbers]);
}

const looksLikeNumber = (key: string) => /^(0|[1-9]\d*)$/.test(key);
