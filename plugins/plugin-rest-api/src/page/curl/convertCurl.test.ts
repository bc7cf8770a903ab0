import { type BlockNode, childrenOf, type PelmBlock, textOf } from '@pelmor/sdk';
import { expect, test } from 'vitest';
import { convertCurl } from './convertCurl';

const table = (rows: string[][] = []): BlockNode => ({
  type: 'table',
  content: rows.map((row) => ({
    type: 'tableRow',
    content: row.map((text) => ({ type: 'tableCell', content: [{ type: 'text', text }] })),
  })),
});

function describe(block: PelmBlock): string {
  if (block.type === 'request') return childrenOf(block).map(textOf).join(' ');
  const rows = childrenOf(childrenOf(block)[0]).map((row) => childrenOf(row).map(textOf).join('='));
  return [block.type, ...Object.values(block.attrs ?? {}), ...rows].join(' ');
}

const formHeader = 'headers-table Content-Type=application/x-www-form-urlencoded';

test.each<[string, string[]]>([
  ['$ curl -I a.test', ['HEAD a.test']],
  ['curl -G "a.test?a=1" -d b={{b}}', ['GET a.test', 'query-table a=1 b={{b}}']],
  // A table would encode, order or fill these in another way.
  ['curl a.test?a=1+2', ['GET a.test?a=1+2']],
  ['curl a.test?a=1&b=2&a=3', ['GET a.test?a=1&b=2&a=3']],
  ['curl "a.test?\\[a\\]=1"', ['GET a.test?[a]=1']],
  ['curl a.test?a=%7B%7Bx%7D%7D', ['GET a.test?a=%7B%7Bx%7D%7D']],
  ['curl a.test -d a=%5', ['POST a.test', formHeader, 'text_body a=%5 text/plain']],
  ['curl a.test -b "a=1;b=2 "', ['GET a.test', 'headers-table Cookie=a=1;b=2']],
  ['curl a.test -u "a: b"', ['GET a.test', `headers-table Authorization=Basic ${btoa('a: b')}`]],
  ['curl a.test -d a=1 --data-urlencode "b=x &{{y}}"', ['POST a.test', 'url-table a=1 b=x &{{y}}']],
  ['curl a.test --data-raw @a', ['POST a.test', formHeader, 'text_body @a text/plain']],
  ['curl a.test --data-binary @a', ['POST a.test', formHeader, 'rest-file a']],
  ['curl a.test -d @- <<E\n{"a":\n1}\nE', ['POST a.test', formHeader, 'json_body {"a":1}']],
  ['curl a.test/in/ -T "d/a b"', ['PUT a.test/in/a%20b', 'rest-file d/a b']],
  ['curl a.test -F \'a="x;\\"y"\'', ['POST a.test', 'multipart-table a=x;"y']],
  [
    'curl https://a:p%40%@a.test/@ -Hb:c',
    ['GET https://a.test/@', 'headers-table b=c', 'auth basic username=a password=p@%'],
  ],
  ['curl a.test --digest -ua:b:c', ['GET a.test', 'auth digest username=a password=b:c']],
  [
    'curl a.test -H "Authorization: Bearer t" -H "A: 1" -H "A: 2" -H "B;" -Ame -e r',
    ['GET a.test', 'headers-table A=1, 2 B= User-Agent=me Referer=r', 'auth bearer token=t'],
  ],
  [
    'curl a.test -H "content-type: multipart/form-data; boundary=x" --data-raw --x--',
    ['POST a.test', 'text_body --x-- multipart/form-data; boundary=x'],
  ],
])('%s', (command, blocks) => {
  const conversion = convertCurl(command, table);
  expect(conversion?.requests.flat().map(describe)).toEqual(blocks);
  expect(conversion?.notes).toEqual([]);
});

test.each([
  ['curl -sx p.test --cert c:secret a.test | jq .', "-x, --cert, the text that isn't"],
  ['curl a.test -d a=1 -d @file -b jar', '-b with a file, -d with a file'],
  ['curl a.test --negotiate -u a:secret', '--negotiate, -u.'],
  ['curl a.test -u a:secret -H authorization:b', '-u, which the Authorization header replaces'],
  ['curl a.test -XGET -d text', "isn't sent with GET"],
  ['curl a.test -H "A: $(cat secret)"', 'stay as text'],
])('%s says what is left out', (command, note) => {
  const notes = convertCurl(command, table)?.notes.join(' ');
  expect(notes).toContain(note);
  expect(notes).not.toContain('secret');
});

test('what stands behind a command is kept, as a terminal printed it', () => {
  const text = '$ curl a.test \\\n  -s | jq .\n# A comment\n{\n  "a": 1\n}\n$ curl b.test\n# Done';
  const { requests, outputs } = convertCurl(text, table) ?? {};
  expect(requests).toHaveLength(2);
  expect(outputs).toEqual(['# A comment\n{\n  "a": 1\n}', '']);
});

test('a sentence about curl is no command', () => {
  expect(convertCurl("curl is a program. It's at a.test", table)).toBeUndefined();
});
