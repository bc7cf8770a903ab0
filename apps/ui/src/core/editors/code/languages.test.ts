/*
 * Checks which language a path or a fence's info string leads to, by name alone, so a lookup that
 * gives null passes as undefined.
 */
import { expect, test } from 'vitest';
import { languageForFile, languageFromFenceInfo } from './languages';

test.each([
  ['/a/b.JSON', 'JSON'],
  ['C:\\a\\b.yml', 'YAML'],
  ['/a/users.pelm', 'Markdown'],
  ['/a/b.tsx', 'TSX'],
  ['/a/b.cc', 'C++'],
  ['/a/b.kt', undefined],
  ['/folder/Dockerfile', undefined],
])('%s is %s', (path, name) => {
  expect(languageForFile(path)?.name).toBe(name);
});

// The word pelm means YAML here, though a .pelm file is Markdown.
test.each([
  ['ts title="x"', 'TSX'],
  ['pelm', 'YAML'],
  ['PYTHON', 'Python'],
  ['kotlin', undefined],
  ['', undefined],
])('a fence marked %j holds %s', (info, name) => {
  expect(languageFromFenceInfo(info)?.name).toBe(name);
});
