import { expect, test } from 'vitest';
import { checkAssertions } from './checkAssertions';

const response = {
  status: 200,
  statusText: 'OK',
  headers: [{ key: 'content-type', value: 'application/json' }],
  contentType: 'application/json',
  body: '{"items":[{"id":12345678901234567890,"name":"Ada","none":null,"price":10.50,"tags":["a",{"b":1}]}]}',
  timing: { start: 0, end: 12, duration: 12 },
  bytesContent: 60,
  url: 'http://a.test/',
  error: null,
};

function check(key: string, value: string) {
  const cell = (text: string) => ({ type: 'tableCell', content: [{ type: 'paragraph', content: text }] });
  const row = { type: 'tableRow', content: [cell(key), cell(value)] };
  const section = {
    type: 'doc',
    content: [{ type: 'assertions-table', content: [{ type: 'table', content: [row] }] }],
  };
  return checkAssertions(section, response, (text) => text.replace('{{NAME}}', 'Ada'))[0];
}

test.each([
  ['status', '200', '201'],
  ['$res.status', '= 200', '!= 200'],
  ['status', '== 200', '== 201'],
  ['{{$res.status}}', '< 300', '>= 300'],
  ['time', '<= 12', '> 12'],
  ['headers.Content-Type', 'contains json', 'not contains json'],
  ['body.items[0].id', '12345678901234567890', '12345678901234567891'],
  ['body.items[0].id', '> 12345678901234567889', '> 12345678901234567890'],
  ['body.items[0].tags', '[ "a", {"b": 1} ]', '["a"]'],
  ['body.items[0].name', '{{NAME}}', 'existsnot'],
  ['body.items[0].name', 'matches ^A.a$', 'matches ('],
  ['body.items[0].name', 'exists', 'not exists'],
  ['body.items[0].none', 'not exists', ''],
  ['body.items[0].none', 'null', '!= null'],
  ['body.items[0].price', '10.50', '!= 10.50'],
  ['body.items.length', '1', '> many'],
  [
    'body.items[0]',
    '{"name": "Ada", "id": 12345678901234567890, "price": 10.5, "tags": ["a", {"b": 1}], "none": null}',
    '{}',
  ],
  ['body', 'contains Ada', 'contains Eve'],
])('%s is %s and not %s', (key, holds, fails) => {
  expect(check(key, holds)).toMatchObject({ passed: true });
  expect(check(key, fails)).toMatchObject({ passed: false });
});

test('an entry says what was expected and what came', () => {
  expect(check('status', '< 200')).toEqual({
    type: 'assertion',
    passed: false,
    message: 'status < 200',
    operator: '<',
    actual: 200,
    expected: '200',
  });
});
