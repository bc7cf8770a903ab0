/*
 * Tables of cases for three helpers that turn a name, a mask or a git status into what the
 * explorer needs. Each row is a test of its own.
 */
import { expect, test } from 'vitest';
import { getFileIcon } from './fileIcons';
import { matchesFileMask } from './fileMask';
import { gitStatusColorClass } from './gitStatusColor';

// `constructor` is a name that every plain object inherits, so a careless lookup would find
// something for it.
test.each([
  ['DockerFile', 'docker', '#519aba'],
  ['dockerfile.dev', 'default', '#d4d7d6'],
  ['.env.local', 'config', '#6d8086'],
  ['prod.env', 'default', '#d4d7d6'],
  ['Logo.PNG', 'image', '#a074c4'],
  ['logs.tar.gz', 'default', '#d4d7d6'],
  ['main.c', 'c', '#519aba'],
  ['main.h', 'c', '#a074c4'],
  ['name.', 'default', '#d4d7d6'],
  ['constructor', 'default', '#d4d7d6'],
])('%s gets the icon "%s"', (name, icon, color) => {
  expect(getFileIcon(name)).toEqual({ icon, color });
});

// A mask covers the whole name, ignoring case. With only exclusions, or no pattern at all,
// everything else matches.
test.each([
  ['Dockerfile', 'dockerfile', true],
  ['readme.md', 'readme', false],
  ['api/users.json', '*.json', true],
  ['a.json', '!*.json', false],
  ['a.yaml', '!*.json', true],
  ['a.spec.json', '*.json; !*.spec.*', false],
  ['a.txt', ' ,; ', true],
  ['a+b.txt', 'a+?.txt', true],
])('%s and the mask "%s"', (name, mask, isMatched) => {
  expect(matchesFileMask(name, mask)).toBe(isMatched);
});

// A change in the working directory outweighs the index: added, then modified, shows as modified.
test.each([
  ['?', '?', 'text-vcs-added'],
  ['A', 'M', 'text-vcs-modified'],
  ['A', ' ', 'text-vcs-added'],
  [' ', 'D', 'text-vcs-removed'],
  ['R', ' ', 'text-vcs-modified'],
  [' ', ' ', undefined],
])('a file marked "%s%s" in git', (index, working_dir, color) => {
  expect(gitStatusColorClass({ path: 'a', index, working_dir })).toBe(color);
});
