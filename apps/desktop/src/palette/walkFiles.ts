/*
 * Walks a project folder breadth first and yields file paths one at a time, so the caller may stop
 * between them. Each queued folder carries the ignore rules of the folders above it; its own are
 * put in front before its entries are tested. An ignored folder is never queued, so no rule
 * further down can bring back what lies in it.
 */
import { readdir } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { readFileBytes } from '@pelmor/engine/node';
import ignore, { type Ignore } from 'ignore';

interface Rules {
  folder: string;
  ignore: Ignore;
}

const rulesOf = async (folder: string): Promise<Rules[]> => {
  const texts = await Promise.all(
    ['.gitignore', '.ignore', '.rgignore'].map((name) =>
      readFileBytes(join(folder, name)).then(String, () => ''),
    ),
  );
  // The last matching pattern wins, so `.rgignore` overrules `.ignore`, and that overrules
  // `.gitignore`.
  const text = texts.filter(Boolean).join('\n');
  return text ? [{ folder, ignore: ignore().add(text) }] : [];
};

/** The rules of the deepest folder that says anything decide. */
function isIgnored(path: string, isFolder: boolean, rules: Rules[]): boolean {
  for (const { folder, ignore: ignored } of rules) {
    const name = relative(folder, path).replaceAll('\\', '/') + (isFolder ? '/' : '');
    const verdict = ignored.test(name);
    if (verdict.ignored) return true;
    if (verdict.unignored) return false;
  }
  return false;
}

/** Lists the files that ripgrep would list, where it can't be started: nothing hidden, nothing ignored. */
export async function* walkFiles(root: string): AsyncGenerator<string> {
  const queue: { folder: string; rules: Rules[] }[] = [{ folder: root, rules: [] }];
  for (let next = queue.shift(); next; next = queue.shift()) {
    const { folder } = next;
    // A folder that can't be read counts as empty, and the walk goes on with the rest.
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const rules = [...(await rulesOf(folder)), ...next.rules];
    for (const entry of entries) {
      const path = join(folder, entry.name);
      const isFolder = entry.isDirectory();
      if (entry.name.startsWith('.') || isIgnored(path, isFolder, rules)) continue;
      if (isFolder) queue.push({ folder: path, rules });
      else if (entry.isFile()) yield path;
    }
  }
}
