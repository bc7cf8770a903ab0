import { expect, test } from 'vitest';
import requestBlocks from '../../../plugin-request-blocks/src/runner';
import { pelm, runSection } from '../../../testing/runSection';
import restApi from '.';

const request = `
type: request
content:
  - type: method
    content: POST
  - type: url
    content: "{{BASE}}/users/{id}#top"
`;
const table = (type: string, ...rows: string[]) => `
type: ${type}
content:
  - type: table
    rows:
${rows.map((row) => `      - ${row}`).join('\n')}
`;

async function build(...blocks: string[]) {
  const { sent } = await runSection([requestBlocks, restApi], pelm(request, ...blocks));
  return sent[0];
}

const row = (key: string, value: string, more = {}) => ({
  key,
  value,
  enabled: true,
  omitIfUnresolved: false,
  ...more,
});

test('every table of a section reaches the request, with empty values and without rows that are off', async () => {
  const built = await build(
    table(
      'headers-table',
      'row: [X-Empty, null]',
      '{attrs: {disabled: true}, row: [X-Off, "1"]}',
      'row: [accept, text/plain]',
      'row: [Accept, "*/*"]',
    ),
    table('query-table', 'row: [q, null]', '{attrs: {omitIfUnresolved: true}, row: [page, "{{PAGE}}"]}'),
    table('path-table', 'row: [id, a/b]'),
    table('cookies-table', 'row: [sid, "1"]', 'row: [null, null]'),
    table('options-table', 'row: [follow_redirects, "false"]'),
  );
  expect(built).toMatchObject({
    method: 'POST',
    url: '{{BASE}}/users/{id}#top',
    headers: [row('X-Empty', ''), row('Accept', '*/*')],
    queryParams: [row('q', ''), row('page', '{{PAGE}}', { omitIfUnresolved: true })],
    pathParams: [row('id', 'a/b')],
    cookies: [row('sid', '1')],
    metadata: { follow_redirects: false },
  });
});

test.each([
  [
    'JSON',
    'type: json_body\nattrs: {body: \'{"id": 12345678901234567890}\'}',
    { body: '{"id": 12345678901234567890}', contentType: 'application/json' },
  ],
  ['XML', 'type: xml_body\nattrs: {body: <a/>}', { body: '<a/>', contentType: 'application/xml' }],
  [
    'a form',
    table('url-table', 'row: [a, "1 2"]', 'row: [b, null]'),
    {
      contentType: 'application/x-www-form-urlencoded',
      bodyParams: [row('a', '1 2', { type: 'text' }), row('b', '', { type: 'text' })],
    },
  ],
  [
    'a multipart form',
    table(
      'multipart-table',
      'row: [note, hello]',
      'row: [photo, [{type: fileLink, attrs: {filePath: images/a.png, filename: a.png}}]]',
    ),
    {
      contentType: 'multipart/form-data',
      bodyParams: [row('note', 'hello', { type: 'text' }), row('photo', 'images/a.png', { type: 'file' })],
    },
  ],
  ['a file', 'type: rest-file\nattrs: {filePath: data.bin}', { binary: 'data.bin' }],
])('%s body', async (_, block, expected) => {
  expect(await build(block)).toMatchObject(expected);
});

test.each([
  [
    'bearer',
    'row: [token, "{{TOKEN}}"]',
    { headers: [row('Authorization', 'Bearer {{TOKEN}}')], auth: undefined },
  ],
  [
    'apiKey',
    'row: [key, api_key]\n      - row: [value, abc]\n      - row: [add_to, query]',
    { headers: [], queryParams: [row('api_key', 'abc')] },
  ],
  [
    'oauth2',
    'row: [scope, all]',
    { headers: [row('Authorization', 'Bearer {{process.oauth2_access_token}}')] },
  ],
  [
    'basic',
    'row: [username, "{{USER}}"]',
    {
      headers: [],
      auth: { enabled: true, type: 'basic-auth', config: { username: '{{USER}}', password: '' } },
    },
  ],
  ['Bearer', 'row: [token, abc]', { auth: { type: 'unknown', config: { authType: 'Bearer' } } }],
])('%s authentication', async (authType, rows, expected) => {
  const block = table('auth', rows).replace('type: auth', `type: auth\nattrs: {authType: ${authType}}`);
  expect(await build(block)).toMatchObject(expected);
});

test('a request without a URL says so, and a section without a request is left to others', async () => {
  const empty = pelm('type: request\ncontent: [{type: method, content: GET}]');
  await expect(runSection([requestBlocks, restApi], empty)).rejects.toThrow('The request has no URL.');
  const none = pelm('type: json_body\nattrs: {body: "{}"}');
  await expect(runSection([requestBlocks, restApi], none)).rejects.toThrow('No plugin could build a request');
});
