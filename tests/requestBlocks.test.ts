import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { parsePelmBlocks } from '@pelmor/document';
import { expect, onTestFinished, test } from 'vitest';
import {
  headerValues,
  type RecordedRequest,
  recordingServer,
} from '../packages/engine/src/node/testing/recordingServer';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';
import { block, request, separator, table } from './requestDocuments';

test('two requests are written into an empty document and sent, by keyboard alone', async () => {
  const server = await recordingServer((_request, response) => {
    response.writeHead(201, { 'Content-Type': 'application/json' }).end('{"id":"ord_7"}');
  });
  const variables = `{ baseUrl: "http://${server.host}", user: ada }`;
  const application = await Application.start({
    files: { 'orders.pelm': '', '.pelmor/env-public.yaml': `dev: { variables: ${variables} }` },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  await page.evaluate("bridge.env.setActive('dev')");
  const document = await DocumentDriver.open(application, 'orders.pelm');
  const type = (letters: string) => document.type(letters);
  const press = (...keys: string[]) => document.press(...keys);

  await type('/request\npo\n{{baseUrl}}/orders\n');
  await type('/headers\nX-Shop\n7\nX-Dry-Run\ntrue');
  await press('Control+/', 'ArrowDown');

  await type('/auth\n\n');
  await page.getByRole('menuitemradio', { name: 'Inherit' }).and(page.locator(':focus')).waitFor();
  await type('ba');
  await page.getByRole('menuitemradio', { name: 'Basic' }).and(page.locator(':focus')).waitFor();
  await press('Enter');
  await document.text.getByText('username').waitFor();
  await type('{{user}}s\nsecre\n');
  // The names beside the values can't be typed into.
  await press('ArrowUp');
  await type('t');
  await press('Home', 'ArrowLeft', 'Backspace', 'ArrowDown', 'ArrowDown');

  await type('/json\n"sku": "MUG", // the blue one');
  await press('ArrowDown', 'ArrowDown');
  await type('/assertions\nstatus\n201');
  await press('ArrowDown');
  await type('/runtime-variables\norder\n{{$res.body.id}}');
  await press('Control+Enter');
  await page.getByText('201 Created').waitFor();
  await page.getByText('1 of 1 passed').waitFor();

  await press('ArrowDown');
  await type('/new-request\n');
  await type('/request\n{{baseUrl}}/orders/{id}\n/path\n{{process.order}}');
  await press('Control+Shift+Enter');
  await expect.poll(() => server.requests.length, { timeout: 20_000 }).toBe(3);

  const [first, again, second] = server.requests;
  // A run of many keeps its connections.
  const sentBy = (sent = first) =>
    sent && { ...sent, headers: sent.headers.filter(([name]) => name !== 'Connection') };
  expect(sentBy(again)).toEqual(sentBy());
  expect(first).toMatchObject({ method: 'POST', target: '/orders' });
  expect(String(first?.body)).toBe('{\n  "sku": "MUG" \n}');
  const sent = ['X-Shop', 'X-Dry-Run', 'Authorization'].map((name) => first && headerValues(first, name));
  expect(sent).toEqual([['7'], [], [`Basic ${btoa('ada:secret')}`]]);
  expect(second).toMatchObject({ method: 'GET', target: '/orders/ord_7' });
  expect(await document.save()).toContain('// the blue one');

  await press('ArrowDown');
  await type(`/new-request\n/request\n${'{{baseUrl}}/'.repeat(30)}`);
  const home = async () => {
    await press('Home');
    return document.evaluate<number>('selection.$from.parentOffset');
  };
  const startOfLine = await home();
  expect(startOfLine).toBeGreaterThan(0);
  expect(await home()).toBe(startOfLine);
});

const auth = (authType: string, rows: Record<string, string>) => table('auth', rows, { authType });
const link = (blockUid: string) => block('linkedBlock', { blockUid, originalFile: 'shared.pelm' });
const login = { username: '{{user}}', password: 'pä ss' };
const photo = { type: 'fileLink', attrs: { filePath: 'data/photo.png', filename: 'photo.png' } };

/** The blocks of a section, and a text that its request must hold. */
const kinds: Record<string, [blocks: string, sent: string]> = {
  json: [
    block('json_body', { body: '{"id": 1.0, // why\n"by": "{{user}}", /* last */}' }),
    '{"id": 1.0, \n"by": "adä" }',
  ],
  xml: [block('xml_body', { body: '<a href="//x">{{user}}</a>' }), '<a href="//x">adä</a>'],
  yaml: [block('text_body', { body: 'a: //b\r\n', contentType: 'application/yaml' }), 'a: //b\r\n'],
  form: [table('url-table', { 'a b': '{{user}}&' }), 'a+b=ad%C3%A4%26'],
  multipart: [
    block('multipart-table', {}, [{ type: 'table', rows: [{ row: ['a', '1'] }, { row: ['f', [photo]] }] }]),
    'pixels',
  ],
  file: [block('rest-file', { filePath: 'data/photo.png' }), 'Content-Type: image/png'],
  tables: [table('query-table', { q: 'a b' }) + table('cookies-table', { c: '1' }), 'Cookie: c=1'],
  inherit: [block('auth', { authType: 'inherit' }), 'Bearer of-the-folder'],
  linked: [link('shared-auth') + link('shared-body'), 'Bearer linked'],
  basic: [auth('basic', login), `Basic ${Buffer.from('adä:pä ss').toString('base64')}`],
  keyInHeader: [auth('apiKey', { key: 'X-Key', value: 'k', add_to: 'header' }), 'X-Key: k'],
  keyInQuery: [auth('apiKey', { key: 'key', value: '{{user}}', add_to: 'query' }), '?key=ad%C3%A4'],
  oauth1: [auth('oauth1', { consumer_key: 'c', consumer_secret: 's' }), 'oauth_consumer_key="c"'],
  aws: [auth('awsSignature', { access_key: 'AK', secret_key: 's' }), 'Credential=AK/'],
  digest: [auth('digest', { ...login, username: 'ada' }), 'Digest username="ada"'],
};

/** Without what differs from one send to the next. */
function asText({ method, target, headers, body }: RecordedRequest): string {
  const lines = headers.filter(([name]) => !/^(connection|x-amz-date)$/i.test(name));
  const text = `${method} ${target}\n${lines.map((line) => line.join(': ')).join('\n')}\n\n${body}`;
  return text
    .replaceAll(/boundary=(.+)/.exec(text)?.[1] ?? '\0', 'BOUNDARY')
    .replace(/(cnonce|_nonce|timestamp|signature|response)=[^,\n]+/gi, '$1');
}

test('the window and the command send the same bytes for every body and every kind of authentication', async () => {
  const server = await recordingServer((sent, response) => {
    const asks = sent.target === '/digest' && headerValues(sent, 'Authorization').length === 0;
    if (asks) response.writeHead(401, { 'WWW-Authenticate': 'Digest realm="r", nonce="n", qop="auth"' });
    response.end('{}');
  });
  const sections = Object.entries(kinds).map(
    ([name, [blocks]]) => separator(name) + request('POST', `http://${server.host}/${name}`) + blocks,
  );
  const byHand =
    separator('By hand') +
    block('request', {}, [{ type: 'url', content: `http://${server.host}/by-hand` }]) +
    table('query-table', {});
  const application = await Application.start({
    files: {
      'api/all.pelm': sections.join('') + byHand,
      '.pelmor-inherited.pelm': table('headers-table', { 'X-Folder': 'root' }),
      'api/.pelmor-inherited.pelm':
        table('headers-table', { 'X-Folder': 'api' }) + auth('bearer', { token: 'of-the-folder' }),
      'shared.pelm':
        table('auth', { token: 'linked' }, { authType: 'bearer', uid: 'shared-auth' }) +
        block('text_body', { uid: 'shared-body', body: 'Hello' }),
      'data/photo.png': 'pixels',
      '.pelmor/env-public.yaml': 'dev: { variables: { user: adä } }',
    },
  });
  onTestFinished(() => application.close());
  await application.page.evaluate("bridge.env.setActive('dev')");
  const document = await DocumentDriver.open(application, 'api/all.pelm');
  await document.press('Control+Shift+Enter');
  await expect.poll(() => server.requests.at(-1)?.target, { timeout: 20_000 }).toBe('/by-hand');
  const fromWindow = server.requests.splice(0).map(asText);

  const command = join(import.meta.dirname, '../apps/cli/dist/pelmor.cjs');
  await promisify(execFile)(
    process.execPath,
    [command, 'run', 'api/all.pelm', '--env', '.pelmor/env-public.yaml'],
    {
      cwd: application.project ?? '',
      env: { ...process.env, HOME: application.home },
    },
  );
  expect(server.requests.map(asText)).toEqual(fromWindow);
  for (const [name, [, sent]] of Object.entries(kinds)) {
    const text = fromWindow.findLast((other) => other.startsWith(`POST /${name}`));
    expect(text, name).toContain(sent);
    expect(text, name).toContain('X-Folder: api');
  }
  await document.close();
});

test('blocks say what is wrong with them, and keep what was typed when their kind changes', async () => {
  const recorded = {
    requestUid: 'r',
    status: 201,
    responseHeaders: { a: 'b' },
    body: 'made',
    truncated: true,
  };
  const application = await Application.start({
    files: {
      'edit.pelm':
        request('GET', '') +
        block('json_body', { body: '{"a":{{n}},{{key}}:[1]}' }) +
        block('rest-file', { filePath: 'gone.bin' }) +
        auth('ntlm', { username: 'ada', domain: 'corp' }) +
        block('response', recorded),
    },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  const document = await DocumentDriver.open(application, 'edit.pelm');
  const notices = () => document.text.locator('.pelmor-block-notice:not(:empty)').allTextContents();
  const [underGet, second, refused] = [/with GET/, /has another one/, /^NTLM/].map((text) =>
    expect.stringMatching(text),
  );
  await expect.poll(notices).toEqual([underGet, second, refused]);
  await document.text.getByText('File not found').waitFor();

  await document.text.getByRole('button', { name: 'Run' }).click();
  await page.getByText('The request has no URL').waitFor();
  await expect.poll(() => document.evaluate('selection.$from.parent.type.name')).toBe('url');
  await document.paste('http://a/\n  b\n');
  await document.press('Shift+Tab');
  await document.type('purge\n?c');
  expect(await document.evaluate('doc.firstChild.children.map((field) => field.textContent)')).toEqual([
    'purge',
    'http://a/b?c',
  ]);
  expect(await notices()).toEqual([second, refused]);

  const [typed, types] = [await document.content(), await document.blockTypes()];
  for (const [pasted, expected] of [
    [table('headers-table', { a: 'b' }), types.replace('request', 'request headers-table')],
    [separator('A') + request('GET', ''), `${types} request-separator request`],
  ] as const) {
    await document.paste(pasted);
    expect(await document.blockTypes()).toBe(expected);
    await document.press('Control+z');
    expect(await document.content()).toBe(typed);
  }

  await document.press('ArrowDown');
  await document.paste('sectionblock://[{"type":"paragraph"}]');
  expect(await document.blockTypes()).toBe(`${types} request-separator paragraph`);
  await document.press('Control+z');
  expect(await document.content()).toBe(typed);

  await document.press('Escape', 'Tab', 'Enter');
  await expect
    .poll(() => document.evaluate('doc.child(1).attrs.body'))
    .toBe('{\n  "a": {{n}},\n  {{key}}: [\n    1\n  ]\n}');

  await document.text.getByRole('button', { name: 'Kind of authentication' }).click();
  await page.getByRole('menuitemradio', { name: 'Basic' }).click();
  await document.text.getByText('password').waitFor();
  await document.type('x');
  expect(await document.evaluate('doc.child(3).textContent')).toBe('usernameadapasswordx');
  expect(await notices()).toEqual([second]);
  expect(parsePelmBlocks(await document.save()).at(-1)?.attrs).toMatchObject(recorded);
});
