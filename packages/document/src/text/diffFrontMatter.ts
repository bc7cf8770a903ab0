/*
 * Compares the front matter of two texts key by key. Both headers are read into maps of strings,
 * and keys whose strings differ are listed: those of the first text in its order, then those only
 * the second has.
 */
import { isMapping } from '../blocks/isMapping';
import { readYaml } from '../yaml/readYaml';
import { ownKeys } from './addFrontMatter';
import { readFrontMatter } from './frontMatter';

/** A value is absent where a version lacks the key. */
export interface FrontMatterChange {
  key: string;
  before: string | undefined;
  after: string | undefined;
}

function readValues(text: string): Map<string, string> {
  try {
    const header = readYaml(readFrontMatter(text)?.lines.join('\n') ?? '');
    const entries = isMapping(header) ? Object.entries(header) : [];
    // Values that aren't strings are compared as JSON, so lists and mappings compare by content;
    // `1` and `"1"` come out equal.
    return new Map(
      entries.map(([key, value]) => [key, typeof value === 'string' ? value : JSON.stringify(value)]),
    );
  } catch {
    // A header that can't be read counts as one without keys.
    return new Map();
  }
}

/** Without the lines that a save writes by itself. */
export function diffFrontMatter(first: string, second: string): FrontMatterChange[] {
  const [before, after] = [readValues(first), readValues(second)];
  return [...new Set([...before.keys(), ...after.keys()])]
    .map((key) => ({ key, before: before.get(key), after: after.get(key) }))
    .filter((change) => change.before !== change.after && !ownKeys.includes(change.key));
}
