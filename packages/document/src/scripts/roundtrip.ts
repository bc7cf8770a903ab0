import { type Dirent, readdirSync, readFileSync } from 'node:fs';
import { join, relative, resolve } from 'node:path';
import { documentJsonToMarkdown, parseMarkdown } from '../index';
import { haveSameContent } from '../markdown/haveSameContent';
import { findBodyStart } from '../text/frontMatter';
import { readMeaning } from './readMeaning';

function* findDocuments(folder: string): Generator<string> {
  const entries: Dirent[] = readdirSync(folder, { withFileTypes: true });
  for (const entry of entries.sort((one, other) => (one.name < other.name ? -1 : 1))) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) yield* findDocuments(path);
    else if (entry.isFile() && /\.(?:pelm|md)$/i.test(entry.name)) yield path;
  }
}

function firstDifference(one: readonly unknown[], other: readonly unknown[]): string | undefined {
  for (let index = 0; index < Math.max(one.length, other.length); index += 1) {
    const [before, after] = [one[index], other[index]].map((value) => JSON.stringify(value) ?? 'nothing');
    if (before === undefined || after === undefined || before === after) continue;
    let at = 0;
    while (before[at] === after[at]) at += 1;
    const from = Math.max(0, at - 40);
    return `    was ${before.slice(from, at + 80)}\n    now ${after.slice(from, at + 80)}`;
  }
  return undefined;
}

/** Writes a document back and tells what that changed of its content; nothing when all is well. */
export function checkRoundtrip(text: string): string | undefined {
  const document = parseMarkdown(text);
  const written = documentJsonToMarkdown(document, undefined, { savedText: text });
  const again = parseMarkdown(written);
  const body = (whole: string) =>
    whole.replaceAll('\r\n', '\n').slice(findBodyStart(whole.replaceAll('\r\n', '\n')));
  const difference = firstDifference(readMeaning(body(text)), readMeaning(body(written)));
  if (difference) return difference;
  if (!haveSameContent(document.content, again.content)) {
    return firstDifference(document.content, again.content) ?? '    the document reads differently';
  }
  const second = documentJsonToMarkdown(again, undefined, { savedText: written });
  return second === written ? undefined : `${firstDifference([written], [second])}\n    on the second save`;
}

function main(folder: string | undefined) {
  if (!folder) {
    console.error('Usage: npm run roundtrip -- <folder>');
    process.exitCode = 2;
    return;
  }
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
      counts.failed += 1;
      console.log(`failed: ${relative(root, path)}\n    ${error instanceof Error ? error.message : error}`);
    }
  }
  console.log(`${counts.files} files, ${counts.changed} changed, ${counts.failed} failed`);
  if (counts.changed + counts.failed > 0) process.exitCode = 1;
}

if (process.argv[1] === import.meta.filename) main(process.argv[2]);
