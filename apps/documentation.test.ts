/*
 * Checks that the README and ARCHITECTURE pages mention only identifiers, files, folders and
 * relative links that the repository still has. Git supplies the file list, the sources supply the
 * set of known words, and the test looks up in them what it finds in backticks and links.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { dirname, join, posix } from 'node:path';
import { expect, test } from 'vitest';

const root = join(import.meta.dirname, '..');
const list = (...options: string[]) =>
  execFileSync('git', ['ls-files', '-z', ...options], { cwd: root, encoding: 'utf8' }).split('\0');
/**
 * The index still lists a file that was deleted but not staged, and reading it would throw.
 */
const deleted = new Set(list('--deleted'));
const files = list('--cached', '--others', '--exclude-standard').filter((file) => !deleted.has(file));
const read = (file: string) => readFileSync(join(root, file), 'utf8');
const pages = files.filter((file) => /(^|\/)(README|ARCHITECTURE)\.md$/.test(file));

const source = files
  .filter((file) => /\.(tsx?|m?js|css|json)$/.test(file) && file !== 'package-lock.json')
  .map(read);
const words = new Set(source.flatMap((text) => text.match(/[\w$]+/g) ?? []));
/**
 * The leading slash makes a name match whole path segments: `zoom.ts` finds `/windows/zoom.ts` but
 * not `/myzoom.ts`.
 */
const paths = files.map((file) => `/${file}`);

/**
 * The shape of a name decides where it is looked up: `folderOf()` among the words, `build.mjs`
 * among path endings, `core/agents/` inside paths. Anything else, such as `npm test`, passes
 * unchecked.
 */
function isThere(name: string): boolean {
  if (/^[\w$]*[a-z][A-Z][\w$]*(\(\))?$/.test(name)) return words.has(name.replace('()', ''));
  if (/^[\w./-]+\.(tsx?|mjs)$/.test(name)) return paths.some((path) => path.endsWith(`/${name}`));
  if (/^[\w-]+(\/[\w-]+)*\/$/.test(name)) return paths.some((path) => path.includes(`/${name}`));
  return true;
}

test('the pages for developers name nothing that is gone', () => {
  const gone = pages.flatMap((page) => {
    const text = read(page).replace(/^```[\s\S]*?^```/gm, '');
    const names = [...text.matchAll(/`([^`\n]+)`/g)].map(([, name = '']) => name);
    const links = [...text.matchAll(/\]\((?!\w+:)([^)#]+)/g)].map(([, link = '']) => link);
    return [
      ...names.filter((name) => !isThere(name)),
      ...links.filter((link) => !files.includes(posix.join(dirname(page), link))),
    ].map((name) => `${page}: ${name}`);
  });
  expect(gone).toEqual([]);
});
