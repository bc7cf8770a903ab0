/*
 * Pins down how dotenv lines become values, which key names count as secret, and how a spec is
 * summed up, even one that can't be parsed.
 */
import { expect, test } from 'vitest';
import { parseDotEnvFile } from './parseDotEnvFile';
import { summarizeOpenApiSpec } from './summarizeOpenApiSpec';

// `undefined` means that the line gives no variable at all, unlike `A= # note`, which gives an
// empty one.
test.each([
  ['export A = "x y" # note', 'x y'],
  ['A="x #1"', 'x #1'],
  ["A='x #1' # it's", 'x #1'],
  ['A=x#1 # note', 'x#1'],
  ['A= # note', ''],
  ['A="x', '"x'],
  ['# A=1', undefined],
])('the line %s', (line, value) => expect(parseDotEnvFile('', line).vars[0]?.value).toBe(value));

test('which keys are secret', () => {
  const text = 'DB_PASSWORD=\nkey=\nPAYMENT_KEY=\nAPIKEY=\nKEYBOARD=\nMONKEY=\nPORT=';
  const open = parseDotEnvFile('', text).vars.filter(({ secret }) => !secret);
  expect(open.map(({ key }) => key)).toEqual(['KEYBOARD', 'MONKEY', 'PORT']);
});

test('a spec is summed up as far as it can be read', () => {
  // The two `null` entries are left out, and GET comes before POST whatever the order in the text.
  // The groups are `x` and `untagged`.
  const text = 'info: {title: Pets}\npaths:\n  /a: {post: {tags: [x, y]}, get: {}, put: null}\n  /b: null';
  expect(summarizeOpenApiSpec('p', text)).toEqual({
    path: 'p',
    title: 'Pets',
    ops: [
      { method: 'GET', path: '/a' },
      { method: 'POST', path: '/a' },
    ],
    groups: 2,
  });
  // `toEqual` passes over the `title: undefined` that this summary carries.
  expect(summarizeOpenApiSpec('p', 'paths: [')).toEqual({ path: 'p', ops: [], groups: 0 });
});
