import { expect, test } from 'vitest';
import { readCurlOptions } from './readCurlOptions';
import { splitShellCommands } from './splitShellCommands';

const tokenizeShellWords = (text: string) => splitShellCommands(text).commands[0]?.words ?? [];

test.each<[string, string[]]>([
  [`a 'b \\ c'"d \\" \\$e \\n" ''`, ['a', 'b \\ cd " $e \\n', '']],
  ['a \\\r\n b\\\nc "d\\\ne" \\  \n f\\ g\\?', ['a', 'bc', 'de', 'f g?']],
  [String.raw`$'a\'\n\u00e9\xc3\xa9\101\q'`, ["a'\nééA\\q"]],
  ['a h/?x=1&y=<id>#top # comment', ['a', 'h/?x=1&y=<id>#top']],
  ['a "$(b "c d" (e))" `f g` {{ name }}/x', ['a', '$(b "c d" (e))', '`f g`', '{{ name }}/x']],
  ['a <user>:b f=@x;type=y >out 2>&1 &>all c; d', ['a', '<user>:b', 'f=@x;type=y', 'c']],
  ["a 'b c", ['a', 'b c']],
])('%s', (text, words) => expect(tokenizeShellWords(text)).toEqual(words));

test('commands are told apart, each with its input', () => {
  const { commands } = splitShellCommands("a <<'END' | b $X\none 'two\nEND\nc < file && d <<< '$X'");
  expect(commands).toMatchObject([
    { words: ['a'], input: { text: "one 'two\n" }, hasExpansions: false },
    { words: ['b', '$X'], hasExpansions: true },
    { words: ['c'], input: { file: 'file' }, hasExpansions: false },
    { words: ['d'], input: { text: '$X\n' }, hasExpansions: false },
  ]);
});

test('options are read apart from their values, however they are joined', () => {
  const options = readCurlOptions(tokenizeShellWords('-sXPUT -o out.json --header=a=b -d -1 a.test -H'));
  expect(options.map(({ name, value }) => `${name} ${value}`)).toEqual([
    's ',
    'request PUT',
    'output out.json',
    'header a=b',
    'data -1',
    'url a.test',
    'header ',
  ]);
});
