import type { ResponseState } from '@pelmor/sdk';
import { replaceReferences } from '@pelmor/sdk';
import { expect, test } from 'vitest';
import { testPattern } from '../runner/testPattern';
import { checkAssertions } from './checkAssertions';
import { reportAssertions } from './reportAssertions';

const response = {
  status: 200,
  statusText: 'OK',
  headers: [
    { key: 'content-type', value: 'application/json' },
    { key: 'set-cookie', value: 'sid=s3cret' },
    { key: 'x-long', value: 'a'.repeat(60) },
  ],
  contentType: 'application/json',
  body: '{"token":"s3cret","empty":"","errors":{"password":"is too short"},"items":[{"id":12345678901234567890,"name":"Ada","none":null,"price":10.50,"tags":["a",{"b":1}]}]}',
  timing: { start: 0, end: 12, duration: 12 },
  bytesContent: 60,
  url: 'http://a.test/',
  error: null,
};

const environment = { NAME: 'Ada', empty: '', field: 'items', answer: '!= x', known: 's3cret' };
const check = async (key: string, value: string) => {
  const fill = (text: string) => replaceReferences(text, { environment });
  return (await checkAssertions(sectionOf(key, value), response, testPattern, fill))[0];
};

function sectionOf(key: string, value: string) {
  const cell = (text: string) => ({ type: 'tableCell', content: [{ type: 'paragraph', content: text }] });
  const row = { type: 'tableRow', content: [cell(key), cell(value)] };
  return {
    type: 'doc',
    content: [{ type: 'assertions-table', content: [{ type: 'table', content: [row] }] }],
  };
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
  ['body.items[0].none', 'null', '< 1'],
  ['body.items[0].price', '10.50', '!= 10.50'],
  ['body.items.length', '1', '> many'],
  [
    'body.items[0]',
    '{"name": "Ada", "id": 12345678901234567890, "price": 10.5, "tags": ["a", {"b": 1}], "none": null}',
    '{}',
  ],
  ['body', 'contains Ada', 'contains Eve'],
  ['body.{{field}}', 'exists', 'not exists'],
  ['{{$res.body.{{field}}.length}}', '1', '2'],
  ['status', '{{$res.status}}', '!= {{$res.status}}'],
  ['body.items[0].name', '!= {{empty}}', '{{empty}}'],
  ['body.items[0].name', '!= {{answer}}', '{{answer}}'],
  ['body.empty', '=', '!= {{empty}}'],
  ['headers.x-none', 'not exists', 'exists'],
])('%s is %s and not %s', async (key, holds, fails) => {
  expect(await check(key, holds)).toMatchObject({ passed: true });
  expect(await check(key, fails)).toMatchObject({ passed: false });
});

test('an entry says what was expected and what came', async () => {
  expect(await check('status', '< 200')).toEqual({
    type: 'assertion',
    passed: false,
    message: 'status < 200',
    operator: '<',
    actual: 200,
    expected: '200',
  });
});

test.each([
  ['body', 'not contains {{nothing}}', 'no value for `nothing`'],
  ['body.{{nothing}}', 'not exists', 'no value for `nothing`'],
  ['status', '!= {{$res.body.nothing}}', 'no value for `$res.body.nothing`'],
  ['body.{{empty}}', 'not exists', 'a name in "body." is empty'],
  ['status', '!=', 'belong in one cell'],
  ['body', 'contains', 'belong in one cell'],
  ['body', 'matches', 'belong in one cell'],
  ['body', 'contains {{empty}}', 'the value is empty'],
  ['stauts', '!= 500', 'no "stauts". Begin with status, statusText, headers, body'],
  ['header.x', 'not exists', 'no "header"'],
  ['headers.x-long', 'matches ^(a+)+b$', 'took longer than a second'],
])("%s %s can't be checked and fails", async (key, value, reason) => {
  expect(await check(key, value)).toMatchObject({ passed: false, message: expect.stringContaining(reason) });
});

test.each([{ content: 'status 500' }, { attrs: { rows: [{ key: 'status', value: '500' }] } }])(
  'assertions outside of a table fail: %j',
  async (block) => {
    const section = { type: 'doc', content: [{ type: 'assertions-table', ...block }] };
    expect(await checkAssertions(section, response, testPattern)).toMatchObject([{ passed: false }]);
  },
);

test.each([
  ['headers.set-cookie', 'contains other', false],
  ['body.token', 'other', false],
  ['body.token', '{{known}}', true],
])('the entry of %s %s holds no credential', async (key, value, passed) => {
  expect(await check(key, value)).toMatchObject({ passed, actual: '••••••' });
  expect(JSON.stringify(await check(key, value))).not.toContain('s3cret');
});

test('what is wrong with a password is shown, but not the password that it was compared with', async () => {
  expect(await check('body.errors.password', '{{known}}')).toMatchObject({
    actual: 'is too short',
    expected: '{{known}}',
  });
});

test.each([
  [true, ['404', '>= 400', '< 500', 'matches ^4']],
  [false, ['!= 500', '>= 200', '> 199', 'not contains 5', 'exists', '403']],
])('a 404 is expected: %s with %j', async (expected, cells) => {
  for (const cell of cells) {
    const missing: ResponseState = { ...response, status: 404 };
    await reportAssertions(sectionOf('status', cell), missing, testPattern);
    expect(missing.metadata?.isStatusExpected, cell).toBe(expected);
  }
});
