/*
 * Checks the documents below a folder one by one and prints those whose content a save would
 * change, then the totals. Files are only read. The exit code is 0 when all came through, 1 when
 * any changed or failed, and 2 without a folder.
 */
import { type Dirent, readdirSync, readFileSync } from 'node:fs';
import { join, relative, resolve } from 'node:path';
import { messageOf } from '@pelmor/contract';
import { checkRoundtrip } from './checkRoundtrip';

function* findDocuments(folder: string): Generator<string> {
  const entries: Dirent[] = readdirSync(folder, { withFileTypes: true });
  // Sorted by name, so the output has the same order on each file system.
  for (const entry of entries.sort((one, other) => (one.name < other.name ? -1 : 1))) {
    const path = join(folder, entry.name);
    // A symbolic link is neither a directory nor a file here, so links aren't followed.
    if (entry.isDirectory()) yield* findDocuments(path);
    else if (entry.isFile() && /\.(?:pelm|md)$/i.test(entry.name)) yield path;
  }
}

function main(folder: string | undefined) {
  if (!folder) {
    console.error('Usage: npm run roundtrip -- <folder>');
    process.exitCode = 2;
    return;
  }
  // npm runs a script in the package's folder; `INIT_CWD` is where the user called it, which a
  // relative path refers to.
  const root = resolve(process.env.INIT_CWD ?? '.', folder);
  const counts = { files: 0, changed: 0, failed: 0 };
  for (const path of findDocuments(root)) {
    counts.files += 1;
    try {
      const difference = checkRoundtrip(readFileSync(path, 'utf8'));
      if (!difference) continue;
      counts.changed += 1;
      console.log(`changed: ${relative(root, path)}\n${difference}`);
    } catch (error) {
      // One document that throws is counted and the run goes on.
      counts.failed += 1;
      console.log(`failed: ${relative(root, path)}\n    ${messageOf(error)}`);
    }
  }
  console.log(`${counts.files} files, ${counts.changed} changed, ${counts.failed} failed`);
  if (counts.changed + counts.failed > 0) process.exitCode = 1;
}

if (process.argv[1] === import.meta.filename) main(process.argv[2]);
