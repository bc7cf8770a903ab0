import {
  $RefParser,
  isHandledError,
  JSONParserErrorGroup,
  MissingPointerError,
} from '@apidevtools/json-schema-ref-parser';
import { messageOf } from '@pelmor/sdk';
import { parseSource } from '../parseSource';
import { at, entriesOf, type Fields, isFields } from '../values';

/** The text of a file that the description may read; rejects with the reason for any other. */
export type ReadFile = (path: string) => Promise<string>;

// Files get addresses of a host that can't exist, so that the library reads paths alike on every system.
const LOCAL = 'https://description.invalid';

const addressOf = (path: string) =>
  `${LOCAL}/${path.split(/[/\\]/).filter(Boolean).map(encodeURIComponent).join('/')}`;

type Reference = Fields & { $ref: string };

/** One to an anchor, such as `#pet`, is none that the library follows. */
const isReference = (value: unknown): value is Reference =>
  isFields(value) && typeof value.$ref === 'string' && !/^(#[^/]|$)/.test(value.$ref);

/** Makes each address whole, so that it still leads to its target when it stands in another file's schema. */
function completeAddresses(file: unknown, address: string, isKnown: (address: string) => boolean): void {
  const seen = new Set<unknown>();
  const waiting: [value: unknown, base: string][] = [[file, address]];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const [value, outer] = next;
    if (typeof value !== 'object' || value === null || seen.has(value)) continue;
    seen.add(value);
    const id = at(value, '$id');
    const own = typeof id === 'string' && URL.canParse(id, outer) ? new URL(id, outer).href : outer;
    const base = own !== outer && isKnown(own) ? own : outer;
    if (isReference(value)) value.$ref = new URL(value.$ref, base).href;
    for (const inner of Object.values(value)) waiting.push([inner, base]);
  }
}

/** What stands beside a `$ref` adds to what that names, or takes its place. */
function withOwnFields(named: unknown, own: unknown): unknown {
  if (![named, own].every((value) => isFields(value) && !isReference(value))) return own;
  const fields = entriesOf(own).map(([key, value]) => [key, withOwnFields(at(named, key), value)]);
  return Object.fromEntries([...entriesOf(named), ...fields]);
}

/** In a loop, since a chain of schemas can be longer than the stack. Nothing changes before all targets are known. */
function replaceReferences(source: Fields, follow: (address: string) => unknown): void {
  const targets = new Map<string, unknown>();
  const extended = new Map<Reference, unknown>();
  function targetOf(reference: Reference): unknown {
    const { $ref, ...own } = reference;
    if (!targets.has($ref)) targets.set($ref, follow($ref));
    const target = targets.get($ref);
    if (!isFields(target) || Object.keys(own).length === 0) return target;
    if (!extended.has(reference)) extended.set(reference, withOwnFields(target, own));
    return extended.get(reference);
  }

  const changes: [owner: Fields, key: string, target: unknown][] = [];
  const seen = new Set<unknown>();
  const waiting: unknown[] = [source];
  while (waiting.length > 0) {
    const owner = waiting.pop();
    if (typeof owner !== 'object' || owner === null || seen.has(owner)) continue;
    seen.add(owner);
    for (const [key, value] of Object.entries(owner)) {
      const target = isReference(value) ? targetOf(value) : value;
      if (target !== value) changes.push([owner as Fields, key, target]);
      waiting.push(target);
    }
  }
  for (const [owner, key, target] of changes) owner[key] = target;
}

/** Replaces each `$ref` by what it names, which may lead in circles. One that can't be followed becomes null and a note. */
export async function resolveReferences(
  source: Fields,
  path: string,
  readFile: ReadFile,
): Promise<{ description: Fields; notes: string[] }> {
  const notes = new Set<string>();
  async function read({ url, reference = url }: { url: string; reference?: string }): Promise<string> {
    try {
      if (!url.startsWith(`${LOCAL}/`))
        throw new Error('Only paths of files are followed, and no server is asked.');
      const text = await readFile(decodeURIComponent(url.slice(LOCAL.length)).replace(/^\/(?=[a-z]:)/i, ''));
      return JSON.stringify(parseSource(text) ?? null);
    } catch (failure) {
      const withoutCredentials = reference.replace(/\?.*|(?<=\/\/)[^/]*@/g, '');
      notes.add(`The $ref to ${withoutCredentials} wasn't followed. ${messageOf(failure)}`);
      throw failure;
    }
  }

  const parser = new $RefParser();
  try {
    await parser.resolve(addressOf(path), source, {
      continueOnError: true,
      resolve: { file: false, http: false, own: { order: 1, canRead: true, read } },
      parse: {
        json: false,
        yaml: false,
        text: false,
        binary: false,
        own: {
          order: 1,
          canParse: true,
          allowEmpty: true,
          parse: ({ data }: { data: unknown }) => JSON.parse(String(data)),
        },
      },
    });
  } catch (failure) {
    // Files that couldn't be read: `follow` fails for them.
    if (!(failure instanceof JSONParserErrorGroup)) throw failure;
  }
  const { $refs } = parser;
  for (const [address, file] of entriesOf($refs.values()))
    completeAddresses(file, address, (other) => $refs.exists(other));
  replaceReferences(source, (address) => {
    try {
      return $refs.get(address) ?? null;
    } catch (failure) {
      if (!isHandledError(failure)) throw failure;
      if (failure instanceof MissingPointerError)
        notes.add(`The $ref to ${failure.targetRef} names nothing.`);
      return null;
    }
  });
  return { description: source, notes: [...notes] };
}
