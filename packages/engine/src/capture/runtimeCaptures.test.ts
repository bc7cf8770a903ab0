import { expect, test } from 'vitest';
import { parseExactJson } from './exactJson';
import { applyRuntimeCaptures, collectRuntimeVariableRows } from './runtimeCaptures';
import { valueToText } from './valueToText';

const request = {
  url: 'http://a.test/',
  method: 'POST',
  requestHeaders: { 'X-Trace': 't1' },
  requestBody: '{"name":"Ada",}',
};
const response = {
  status: 201,
  statusText: 'Created',
  headers: [
    { key: 'content-type', value: 'application/json' },
    { key: 'Set-Cookie', value: 'sid=abc=; Path=/; Secure' },
    { key: 'set-cookie', value: 'theme=dark' },
    { key: 'set-cookie', value: 'connect.sid=s1' },
    { key: 'set-cookie', value: '; Path=/' },
  ],
  body: '{"data":{"token":"t","Big":12345678901234567890,"nested":"{\\"id\\":5}"},"items":[{"id":1},{"id":2}],"grid":[[1,2],[3,4]],"no":null}',
  durationMs: 12,
  size: 99,
};

test.each<[string, unknown]>([
  ['{{$res.body.data.token}}', 't'],
  ['{{ $res.status }}', 201],
  ['{{$res.time}}/{{$res.size}}', '12/99'],
  ['{{$res.body.items[1].id}}', 2],
  ['{{$res.body.items.1}}', { id: 2 }],
  ['{{$res.body.items.length}}', 2],
  ['{{$res.body.grid[1][0]}}', 3],
  ['{{$res.body.data.nested.id}}', 5],
  ['{{$res.body.data.big}}', 12345678901234567890n],
  ['{{$res.body.data}}', { token: 't', Big: 12345678901234567890n, nested: '{"id":5}' }],
  ['{{$res.headers.Content-Type}}', 'application/json'],
  ['{{$res.headers.set-cookie.sid.value}}', 'abc='],
  ['{{$res.headers.set-cookie.sid}}', { value: 'abc=', Path: '/', Secure: true }],
  ['{{$res.headers.set-cookie.theme.value}}', 'dark'],
  ['{{$res.headers.set-cookie.connect.sid.value}}', 's1'],
  ['{{$req.headers.x-trace}}', 't1'],
  ['{{$req.body.name}}', 'Ada'],
  ['Bearer {{$res.body.data.token}}', 'Bearer t'],
  ['[{{$res.body.items}}]{{$res.body.none}}', '[[{"id":1},{"id":2}]]'],
  ['plain', 'plain'],
  ['Bearer {{$res.body.none}}', 'before'],
  ['{{$res.body.none}}', 'before'],
  ['{{$res.body.no}}', 'before'],
  ['{{$req.queryParams.q}}', 'before'],
  ['{{$other.body}}', 'before'],
])('%s captures %o', (value, expected) => {
  const captured: Record<string, unknown> = { name: 'before' };
  const missed = applyRuntimeCaptures([{ key: 'name', value }], request, response, captured);
  expect(captured.name).toEqual(expected);
  expect(missed.length).toBe(expected === 'before' ? 1 : 0);
});

test('long whole numbers keep their digits on the way into a text', () => {
  expect(valueToText({ id: 12345678901234567890n, at: 1.5 })).toBe('{"id":12345678901234567890,"at":1.5}');
  expect(parseExactJson('9'.repeat(20_000))).toBe(Number.POSITIVE_INFINITY);
});

test('rows come from the table or the attributes, without those that are off or empty', () => {
  const cell = (text: string) => ({
    type: 'tableCell',
    content: [{ type: 'paragraph', content: text && [{ type: 'text', text }] }],
  });
  const row = (key: string, value: string, disabled = false) => ({
    type: 'tableRow',
    attrs: { disabled },
    content: [cell(key), cell(value)],
  });
  const table = [row('a', '{{$res.status}}'), row('off', 'x', true), row('', 'x'), row('empty', '')];
  const blocks = [
    { type: 'runtime-variables', content: [{ type: 'table', content: table }] },
    {
      type: 'runtime-variables',
      attrs: {
        rows: [
          { key: 'b', value: '1' },
          { key: 'c', value: '2', enabled: false },
        ],
      },
    },
  ];
  expect(collectRuntimeVariableRows(blocks).map(({ key }) => key)).toEqual(['b', 'a']);
});

test('JSON that only opens brackets is refused at once, and brackets in its texts do not count', () => {
  const brackets = '["\\'.repeat(400_000);
  expect(() => parseExactJson('[{'.repeat(600_000))).toThrow('nested too deeply');
  expect(parseExactJson(JSON.stringify([brackets]))).toEqual([brackets]);
});
