// A program of its own, which the merge driver starts for each document that both sides have changed. It writes the merge
// into the file of the current version, and exits with one of these codes; after any other, git merges lines.
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { markDisputes, mergeDocuments } from '@pelmor/document';

const CLEAN = 10;
const HAS_CONFLICTS = 11;

const [base = '', ours = '', theirs = '', current = '', incoming = '', result = ''] = process.argv.slice(2);

/** Refuses what could not be written back as it came. */
const read = (path: string): string =>
  new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(readFileSync(path));

const versions = { base: read(base), ours: read(ours), theirs: read(theirs) };
const merged = mergeDocuments(versions, { current, incoming });
if (merged) {
  // Git would take half a file for the current version.
  const written = `${ours}.merged`;
  try {
    writeFileSync(written, result === 'ancestor' ? markDisputes(merged.text) : merged.text);
    renameSync(written, ours);
  } finally {
    rmSync(written, { force: true });
  }
  process.exitCode = merged.conflicts > 0 ? HAS_CONFLICTS : CLEAN;
}
