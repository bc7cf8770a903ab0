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

test.each<[string, string[]]>([
  // As browsers copy them for cmd.
  [
    String.raw`curl ^"h/?a^[b^]=%^20^%^C3^&^$c=1^" ^
      -H ^"A: ^\^"b^\^" ^\^\n ^%^PATH^% ^^^" --data-raw ^"^{^\^"a^\^":^\^"^\^\^\^"it's^\^\^\^"^\^"^}^

^

^"`,
    [
      'curl',
      'h/?a[b]=%20%C3&$c=1',
      '-H',
      String.raw`A: "b" \n %PATH% ^`,
      '--data-raw',
      '{"a":"\\"it\'s\\""}\n\n',
    ],
  ],
  [
    String.raw`curl ^"h/?\$a=\\b^" ^
      -d ^"{""a"":""it's \\""b\\""""}"^

"end^"`,
    ['curl', String.raw`h/?$a=\b`, '-d', `{"a":"it's \\"b\\""}\nend`],
  ],
  // As people write them for cmd.
  ['curl h/?a=1^&b=2 -T C:\\a\\b.txt', ['curl', 'h/?a=1&b=2', '-T', 'C:\\a\\b.txt']],
  ['curl -d "{""a"":""b c""}" ""', ['curl', '-d', '{"a":"b c"}', '']],
  ['curl ^\r\n -d "{\\"a\\": \\"C:\\\\b\\"}" ^ \n "x\\\\"', ['curl', '-d', '{"a": "C:\\\\b"}', 'x\\']],
  // For PowerShell.
  ['curl h `\n -d \'{"a":"it\'\'s \\"b\\""}\'', ['curl', 'h', '-d', '{"a":"it\'s \\"b\\""}']],
  ['curl.exe -d \'{\\"a\\": \\"b\\\\\\"c\\"}\'', ['curl.exe', '-d', '{"a": "b\\"c"}']],
  ['curl -d "{`"a`": ""b`n`$c""}" d` e', ['curl', '-d', '{"a": "b\n$c"}', 'd e']],
  ["curl -d @'\n{'a'\n}\n'@ b", ['curl', '-d', "{'a'\n}", 'b']],
  // Signs of Windows between quotes mean nothing.
  [
    `curl -d '{"a":"","b":" ^"}' -H "A: ""$B" $'it\\'s "a""b" ^'`,
    ['curl', '-d', '{"a":"","b":" ^"}', '-H', 'A: $B', `it's "a""b" ^`],
  ],
  ['curl "$HOST""/a"', ['curl', '$HOST/a']],
  ['curl "a""b" \\\n c', ['curl', 'ab', 'c']],
  ['curl -d "`date`" -H \'a `\n b\'', ['curl', '-d', '`date`', '-H', 'a `\n b']],
  // A sign got lost where a line goes on.
  ['curl h\n  -H "a: b"\n--data-raw c\n--d5e', ['curl', 'h', '-H', 'a: b', '--data-raw', 'c']],
])('a curl command for any shell: %s', (text, words) => expect(tokenizeShellWords(text)).toEqual(words));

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
