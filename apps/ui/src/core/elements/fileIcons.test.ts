/*
 * Checks `getFileIcon` with names that tell its rules apart: letter case, `.env` as a beginning or
 * an ending, the last extension alone, and `constructor`, which every plain object inherits.
 */
import { expect, test } from 'vitest';
import { getFileIcon } from './fileIcons';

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
