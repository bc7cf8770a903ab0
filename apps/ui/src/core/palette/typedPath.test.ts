/*
 * Fixes how typed paths are split, refused and completed, with slashes and backslashes alike.
 */
import { expect, it } from 'vitest';
import { parseTypedPath, suggestFolder } from './typedPath';

it.each([
  [' /api//users/ ', { folders: ['api'], name: 'users' }],
  ['.\\a\\b\\c', { folders: ['a', 'b'], name: 'c' }],
])('reads the path %s', (text, parsed) => expect(parseTypedPath(text, 'folder')).toEqual(parsed));

// In the last case the dot belongs to the folder, so the file itself still lacks an extension.
it.each([
  ['../x.txt', 'inside the project'],
  ['a\\..\\..\\x.txt', 'inside the project'],
  ['/', 'Type a name'],
  ['v1.2/notes', 'file extension'],
])('refuses the file %s', (text, reason) => expect(() => parseTypedPath(text, 'any')).toThrow(reason));

// Case is ignored in the last part but not in the folders before it, and the first folder that
// fits wins.
it.each([
  ['', 'folder', undefined],
  ['AP', 'folder', 'api/'],
  ['apps/', 'pelm', 'apps/v1.2/'],
  ['apps/w', 'pelm', 'apps/web/'],
  ['Apps/w', 'pelm', undefined],
  ['apps/v1.', 'any', undefined],
  ['apps/v1.', 'folder', 'apps/v1.2/'],
] as const)('completes "%s" for a %s', (text, kind, suggestion) => {
  expect(suggestFolder(text, ['api', 'apps', 'apps/v1.2', 'apps/web'], kind)).toBe(suggestion);
});
