// A program of its own, which the merge driver starts for a document that git may have mixed up. It exits with one of these
// codes; after any other, git's result stands.
import { readFileSync, writeFileSync } from 'node:fs';
import { checkMerge, findConflicts } from '@pelmor/document';

const CLEAN = 10;
const HAS_CONFLICTS = 11;

const [base = '', ours = '', theirs = '', merged = '', current = '', incoming = ''] = process.argv.slice(2);

/** Refuses what could not be written back as it came. */
const read = (path: string): string =>
  new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(readFileSync(path));

const left = read(merged);
const versions = { base: read(base), ours: read(ours), theirs: read(theirs) };
const text = checkMerge(left, versions, { current, incoming });
if (text !== left) {
  writeFileSync(`${merged}.checked`, text);
  process.exitCode = findConflicts(text).length > 0 ? HAS_CONFLICTS : CLEAN;
}
