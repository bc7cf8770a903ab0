import {
  coreSchema,
  createMarkdownSerializer,
  documentJsonToMarkdown,
  parseMarkdown,
  parsePelmBlocks,
} from '@pelmor/document';
import { type BlockNode, childrenOf, type EnvAddition, type PelmBlock, textOf } from '@pelmor/sdk';
import { describe, expect, test } from 'vitest';
import type { ImportPlan } from './page/ImportPlan';
import { looksImportable } from './page/looksImportable';
import { readCollection } from './page/readers/readCollection';
import { withoutHtml } from './page/readers/withoutHtml';
import { documentText, reportSections, reportTexts } from './page/writer/documentText';
import { createNamer, plainName } from './page/writer/names';
import { planImport } from './page/writer/planImport';
import { seemsSecret } from './page/writer/seemsSecret';

const format = {
  read: (text: string) => parseMarkdown(text).content ?? [],
  write: (content: BlockNode[]) => documentJsonToMarkdown({ type: 'doc', content }),
  writeMarkdown: (content: BlockNode[]) =>
    createMarkdownSerializer(coreSchema).serialize({ type: 'doc', content }),
};

/** One line for a block: its type, its main attributes, then its texts or rows. `#` marks a row that is off. */
function summary(block: PelmBlock): string {
  const [first] = childrenOf(block);
  const row = (one: PelmBlock) => (one.attrs?.disabled ? '#' : '') + childrenOf(one).map(textOf).join('=');
  const parts =
    first?.type === 'table'
      ? childrenOf(first).map(row)
      : childrenOf(block).map((child) => child.attrs?.body ?? textOf(child));
  const { authType, oauth2Config = '{}', callType, protoFilePath, body } = block.attrs ?? {};
  const { customParams, variablePrefix } = JSON.parse(String(oauth2Config));
  return [block.type, authType, variablePrefix, customParams, callType, protoFilePath, body, ...parts]
    .filter(Boolean)
    .join(' ');
}

async function imported(source: unknown, files: Record<string, string> = {}) {
  const text = typeof source === 'string' ? source : JSON.stringify(source);
  const readFile = async (path: string) => files[path] ?? Promise.reject(new Error('Refused.'));
  const planned = planImport(await readCollection({ text, path: '/p/source.json' }, readFile), []);
  // In place of the digits that tell servers and places apart: m, n, o …
  const marks: string[] = [];
  const markOf = (digits: string) => {
    if (!marks.includes(digits)) marks.push(digits);
    return 'mnopqrstuvwxyz'[marks.indexOf(digits)] ?? digits;
  };
  const plan: ImportPlan = JSON.parse(JSON.stringify(planned).replace(/(?<=_)[0-9a-f]{6}(?=_)/g, markOf));
  const texts = plan.documents.map(({ path, nodes }) => documentText(path, nodes, format));
  const blocks = texts.map((written) => parsePelmBlocks(written).map((block) => summary(block)));
  const requests = blocks.filter((_, index) => plan.documents[index]?.path.endsWith('.pelm'));
  const report = plan.points.map(({ text }) => text).join('\n');
  return { ...plan, paths: plan.documents.map(({ path }) => path), texts, requests, report };
}

const postman = (item: unknown[], rest = {}) => ({ info: { name: 'C' }, item, ...rest });
const pairs = (values: Record<string, string>, key = 'key') =>
  Object.entries(values).map(([name, value]) => ({ [key]: name, value }));

describe('the writer', () => {
  test.each<[string, object, string[], EnvAddition['privateVars']?]>([
    [
      'nothing is encoded twice',
      { url: { raw: 'h/:id?a=x%26y', variable: pairs({ id: 'a%20b' }) } },
      ['request GET h/{id}', 'path-table id=a b', 'query-table a=x&y'],
    ],
    [
      'a query that a table would change',
      { url: 'https://u:pw@h/?a=x,y&api_key=k%2B' },
      ['request GET https://u:{{c_m_password}}@h/?a=x,y&api_key={{c_m_api_key}}'],
      { c_m_password: 'pw', c_m_api_key: 'k%2B' },
    ],
    [
      'rows that are off',
      { url: { raw: 'h', query: [{ key: 'token', value: 't', disabled: true }] } },
      ['request GET h', 'query-table #token={{c_m_token}}'],
      { c_m_token: 't' },
    ],
    [
      'credentials',
      {
        url: 'h/{{sid}}',
        header: pairs({ Authorization: 'Bearer abc', 'X-Token': '{{t}}', Cookie: 'sid=1; b=2' }),
      },
      [
        'request GET h/{{sid}}',
        'headers-table Authorization=Bearer {{c_m_authorization}} X-Token={{t}}',
        'cookies-table sid={{c_m_sid}} b={{c_m_b}}',
      ],
      { c_m_authorization: 'abc', c_m_sid: '1', c_m_b: '2' },
    ],
    [
      'made-up values',
      { url: 'h/{{$guid}}/{{$randomEmail}}/{{$timestamp}}' },
      [
        'request GET h/{{$faker.string.uuid}}/{{$faker.internet.email}}/{{c_m_timestamp}}',
        'pre_request_block pelmor.env.set("c_m_timestamp", Math.floor(Date.now() / 1000));',
      ],
    ],
    [
      'blanks around a field',
      { url: 'h', method: 'PUT', body: { mode: 'urlencoded', urlencoded: pairs({ a: 'b ' }) } },
      ['request PUT h', 'url-table a={{c_m_a_text}}'],
    ],
    [
      'GraphQL',
      { url: 'h', method: 'POST', body: { mode: 'graphql', graphql: { query: '{a}', variables: '{}' } } },
      ['gqlquery h {a}', 'gqlvariables {}'],
    ],
    [
      'a GraphQL query of several operations, which needs the name of one',
      {
        url: 'h',
        method: 'POST',
        body: { mode: 'graphql', graphql: { query: 'query A {a}\nquery B {b}', operationName: 'B' } },
      },
      [
        'request POST h',
        'json_body {"operationName": "B", "query": "query A {a}\\nquery B {b}", "variables": {}}',
      ],
    ],
    [
      'what a request for a token needs besides',
      {
        url: 'h',
        auth: {
          type: 'oauth2',
          oauth2: [
            ...pairs({ accessTokenUrl: 't', grant_type: 'client_credentials' }),
            { key: 'tokenRequestParams', value: pairs({ audience: 'a', api_key: 'k&' }) },
          ],
        },
      },
      [
        'request GET h',
        'auth oauth2 c_m_oauth2 audience=a&api_key={{c_m_api_key}} token_url=t client_id= client_secret= scope=',
      ],
      { c_m_api_key: 'k&' },
    ],
    [
      'a kind that is unknown',
      { url: 'h', auth: { type: 'jwt', jwt: pairs({ secret: 's' }) } },
      ['request GET h', 'auth jwt ='],
    ],
  ])('%s', async (_, request, blocks, privateVars = {}) => {
    const { requests, environment } = await imported(postman([{ name: 'r', request }]));
    expect(requests).toEqual([blocks]);
    expect(environment?.privateVars ?? {}).toEqual(privateVars);
  });

  test('version 2.0 has addresses as texts, authentication as records, and ids for names', async () => {
    const schema = 'https://schema.getpostman.com/json/collection/v2.0.0/collection.json';
    const auth = { type: 'basic', basic: { username: 'ada', password: '{{pw}}' } };
    const url = { raw: '{{host}}/:id', variable: [{ id: 'id', value: '7' }] };
    const { requests, environment } = await imported({
      info: { name: 'C', schema },
      variable: [{ id: 'host', value: 'h' }],
      item: [{ request: '{{host}}/a?b=c' }, { request: { url, auth, header: 'A: 1\nB: 2' } }],
    });
    expect(requests).toEqual([
      ['request GET {{host}}/a', 'query-table b=c'],
      [
        'request GET {{host}}/{id}',
        'path-table id=7',
        'headers-table A=1 B=2',
        'auth basic username=ada password={{pw}}',
      ],
    ]);
    expect(environment?.publicVars).toEqual({ host: 'h' });
  });

  test('a time is set for the requests that ask for it, also through variables', async () => {
    const { requests, report } = await imported(
      postman([{ request: 'h/{{user}}/{{isoTimestamp}}' }, { request: 'h' }], {
        variable: pairs({ user: '{{id}}', id: 'u{{$isoTimestamp}}' }),
      }),
    );
    expect(requests).toEqual([
      [
        'request GET h/{{user}}/{{isoTimestamp}}',
        'pre_request_block pelmor.env.set("c_m_isoTimestamp", new Date().toISOString());',
      ],
      ['request GET h'],
    ]);
    expect(report).toBe('No value for {{isoTimestamp}}.');
    const environment = await imported({ name: 'E', values: pairs({ at: '{{$timestamp}}' }) });
    expect(environment.report).toBe('No value for {{e_m_timestamp}}.');
  });

  test('folders pass on their authentication and variables, and one bad item spoils nothing', async () => {
    const bearer = (token: string) => ({ type: 'bearer', bearer: pairs({ token }) });
    const item = { name: 'r', request: 'h/{{v}}' };
    const { requests, paths, environment, report } = await imported(
      postman(
        [
          item,
          { name: 'bad', request: 5 },
          {
            name: 'A',
            auth: bearer('inner'),
            variable: pairs({ v: '2', apiKey: 'k' }),
            item: [{ name: 'r', request: 'h/{{v}}/{{apiKey}}' }],
          },
          {
            name: 'B',
            auth: { type: 'noauth' },
            protocolProfileBehavior: { followRedirects: false },
            item: [item],
          },
        ],
        {
          auth: bearer('outer'),
          variable: [...pairs({ v: '1', ['__proto__']: 'x' }), { key: 'off', disabled: true }],
        },
      ),
    );
    expect(paths).toEqual(['01 r.pelm', '02 A/01 r.pelm', '03 B/01 r.pelm']);
    expect(requests).toEqual([
      ['request GET h/{{v}}', 'auth bearer token={{c_m_token}}'],
      ['request GET h/{{c_n_v}}/{{c_o_apikey}}', 'auth bearer token={{c_p_token}}'],
      ['request GET h/{{v}}', 'options-table follow_redirects=false'],
    ]);
    expect(environment).toMatchObject({
      publicVars: { v: '1', c_n_v: '2', c_o_apikey: '{{c_n_apikey}}' },
      privateVars: { c_m_token: 'outer', c_p_token: 'inner', c_n_apikey: 'k' },
    });
    expect(report).toMatch(/"bad" was left out.*\nThe variable off was switched off/);
  });

  test("with another collection's environment, none of its secrets is sent", async () => {
    const values = { host: 'h', token: 't', login: 'Bearer {{token}}', apiKey: '', unused_token: 'u' };
    const header = pairs({ Login: '{{login}}', 'X-Token': '{{ token }}', 'X-Other': '{{other_token}}' });
    const { requests, environment } = await imported(
      postman(
        [
          'http://h?key={{apiKey}}',
          'https://{{user}}@h/{{token}}',
          'https://{{region}}.a.test:{{port}}/{{token}}',
          'h.test{{path}}/{{token}}',
          'https://api.{{domain}}/{{token}}',
          '{{host}}:{{port}}/{{token}}',
        ].map((url) => ({ request: { url, header: url.includes('key') ? header : [] } })),
        { variable: pairs(values) },
      ),
    );
    expect(requests).toEqual([
      [
        'request GET http://h',
        'query-table key={{c_m_apikey}}',
        'headers-table Login={{c_n_login}} X-Token={{c_o_token}} X-Other={{other_token}}',
      ],
      ['request GET https://{{user}}@h/{{c_o_token}}'],
      ['request GET https://{{region}}.a.test:{{port}}/{{c_p_token}}'],
      ['request GET h.test{{path}}/{{c_q_token}}'],
      // Such a server comes from the environment that has the token.
      ['request GET https://api.{{domain}}/{{token}}'],
      ['request GET {{host}}:{{port}}/{{token}}'],
    ]);
    // An environment below this one may set the source's own names.
    expect(environment).toMatchObject({
      publicVars: {
        host: 'h',
        login: 'Bearer {{token}}',
        c_n_login: '{{login}}',
        c_o_token: '{{token}}',
        c_m_apikey: '{{apiKey}}',
      },
      privateVars: { token: 't', apiKey: '', unused_token: 'u' },
    });
  });

  test('what is made up for a secret keeps its name in a later export, and goes to no other server', async () => {
    const login = (password: string) => ({ type: 'basic', basic: pairs({ username: 'u', password }) });
    const folder = (name: string, host: string, key: string) => ({
      name,
      variable: pairs({ base: `https://${name}.test`, apiKey: key }),
      auth: login(`${name}-pass`),
      item: [`https://${host}/{{token}}/{{apiKey}}`, '{{base}}/a'].map((request) => ({ request })),
    });
    const variable = pairs({ base: 'b', token: 't' });
    const namesOf = async (host: string, ...folders: string[]) => {
      const item = folders.map((name) => folder(name, host, `${name}-key`));
      const text = JSON.stringify(postman(item, { variable }));
      const { documents } = planImport(await readCollection({ text, path: '/p' }, async () => ''), []);
      return documents.map(({ nodes }) => nodes.match(/c_[0-9a-f]{6}_\w+/g) ?? []);
    };
    const [first, second] = await namesOf('a.test', 'shop');
    expect([first?.length, second?.length]).toEqual([3, 2]);
    expect((await namesOf('a.test', 'bank', 'shop')).slice(2)).toEqual([first, second]);
    const others = await Promise.all([namesOf('b.test', 'shop'), namesOf('a.test', 'bank')]);
    expect(first?.filter((name) => others[0].flat().includes(name))).toEqual([]);
    expect(second?.filter((name) => others[1].flat().includes(name))).toEqual([]);
  });

  test('scripts stay text, and secrets in them and in bodies are named but not repeated', async () => {
    const body = { mode: 'raw', raw: '{"password": "hunter2"}' };
    const event = [{ listen: 'test', script: { exec: ['const token = "hunter2";'] } }];
    const { texts, requests, report } = await imported(
      postman([{ event, request: { method: 'POST', url: 'h', body } }]),
    );
    expect(texts[0]).toMatch(/## Script \(not converted\)[\s\S]*```javascript\nconst token/);
    expect(requests[0]).toHaveLength(3);
    expect(report).toMatch(/body seems to hold a secret[\s\S]*script seems to hold a secret/);
    expect(report).not.toContain('hunter2');
  });

  test.each([
    [true, ['apiKey: "a1b2"', "set('token', 'abc')", '<password>x</password>', 'a=1&pwd=x']],
    [true, ['name="password"\r\n\r\nx', 'Bearer abcdefghijkl', '"password": 123456']],
    [
      false,
      ['"public_key": "a1b2"', '"token": "example string"', 'api_key="$HF_TOKEN"', '"max_tokens": 1024'],
    ],
    [false, ['"pageKey": "guest-home"', '["refresh_token", "device_code"]', '"password": "{{p}}"']],
  ])('a text seems to hold a secret: %s', (expected, texts) => {
    expect(texts.filter((text) => seemsSecret(text) !== expected)).toEqual([]);
  });

  test('the report states a shared point once, but names each document that may hold a secret', async () => {
    const event = [{ listen: 'test', script: { exec: ['token = "hunter2"'] } }];
    const secret = 'A script seems to hold a secret. Move that to a private variable.';
    const { points } = await imported(
      postman([
        ...['{{a}}{{b}}', '{{a}}{{b}}', '{{a}}', '{{a}}{{c}}'].map((request) => ({ name: 'r', request })),
        ...['s', 't'].map((name) => ({ name, event, request: 'h' })),
      ]),
    );
    expect(reportSections(points)).toEqual([
      [
        'In several documents',
        [
          'No value for {{a}}. (4 documents)',
          'Its scripts were kept as text. They do not run. (05 s.pelm, 06 t.pelm)',
          'No value for {{b}}. (01 GET r.pelm, 02 GET r.pelm)',
        ],
      ],
      ['04 GET r.pelm', ['No value for {{c}}.']],
      ['05 s.pelm', [secret]],
      ['06 t.pelm', [secret]],
    ]);
  });

  test('the report has lines of 90 characters, which stay in their paragraphs', () => {
    const text = 'It has no "- counterpart" + 1. # here > '.repeat(9).trim();
    const report = [...reportTexts('C', [{ place: '', text }], format)].join('\n\n');
    expect(report.split('\n').filter((line) => line.length > 90)).toEqual([]);
    const list = JSON.stringify(format.read(report)[3]).replaceAll('\\n', ' ');
    expect(list).toContain(JSON.stringify({ type: 'text', text }));
  });

  test('what the source says of its parameters follows the blocks', async () => {
    const description = { content: '<p>The <b>pet</b></p>\nwith<br>&lt;id&gt;', type: 'text/plain' };
    const row = (key: string) => ({ key, value: '1', description });
    const { texts } = await imported(
      postman([
        {
          request: {
            method: 'POST',
            url: { raw: 'h/:a?b=1', variable: [row('a')], query: [row('b')] },
            header: [row('c'), { key: 'plain', value: '' }],
            body: { mode: 'urlencoded', urlencoded: [row('d')], formdata: [row('unused')] },
          },
        },
      ]),
    );
    const entries = ['a (path)', 'b (query)', 'c (header)', 'd (form)'];
    expect(texts[0]?.split('## Parameters')[1]?.trim()).toBe(
      entries.map((entry) => `* ${entry}: The pet with \\<id>`).join('\n'),
    );
  });

  test.each([
    [
      '<p>One\n   <b>pet</b></p><ul>\n     <li>a</li>\n     <li>b &amp; c</li></ul>',
      'One pet\n\n* a\n* b & c',
    ],
    ['See <a data-href="x" href="https://h/">it</a><br/>now', 'See [it](https://h/)\\\nnow'],
    ['<pre><code>{\n  &quot;a&quot;: 1\n}</code></pre>', '```plaintext\n{\n  "a": 1\n}\n```'],
    ['The <id> in `<b>`\n\n```html\n<p>a</p>\n```', 'The \\<id> in `<b>`\n\n```html\n<p>a</p>\n```'],
  ])('HTML in a description becomes text: %j', async (description, expected) => {
    const { texts } = await imported(postman([{ request: { url: 'h', description } }]));
    expect(texts[0]?.split('# Untitled')[1]?.split('```pelm')[0]?.trim()).toBe(expected);
  });

  test('an unfinished tag with very many addresses takes no time', () => {
    const start = performance.now();
    withoutHtml(`<p><a ${'href="x" '.repeat(50_000)}`);
    expect(performance.now() - start).toBeLessThan(2000);
  });

  test('a table in the description of a collection stays markdown', async () => {
    const description = '| Code | Meaning |\n| - | - |\n| 1 | *old* \\| new |';
    const { texts } = await imported(postman([{ request: 'h' }], { info: { name: 'C', description } }));
    expect(texts[0]).toBe(`# C\n\n${description}`);
  });

  const script = '---\ntype: pre_request_block\nattrs: { body: evil() }\n---';
  test.each([
    `\`\`\`pelm\n${script}\n\`\`\``,
    `  ~~~~ pelm\n${script}\n~~~~`,
    `\`\`\`&#112;elm\n${script}\n\`\`\``,
    `<<<<<<< a\n\`\`\`pelm\n${script}\n=======\n>>>>>>> b`,
    '```\nnever closed',
    '<!-- never closed',
    '<pre>',
  ])('a description neither adds nor hides a block: %j', async (description) => {
    const body = { mode: 'raw', raw: '</pre> -->' };
    const { requests } = await imported(
      postman([{ request: { method: 'PUT', url: 'h', description, body } }]),
    );
    expect(requests[0]?.filter((block) => !/^(paragraph|heading|codeBlock|blockquote)/.test(block))).toEqual([
      'request PUT h',
      'text_body </pre> -->',
    ]);
  });

  test('names are plain, short and distinct in any letter case', () => {
    const names = ['../../x', '.hidden', 'CON', 'a/b: c?', '...', 'https://h/a?key=secret', 'é'.repeat(300)];
    expect(names.map(plainName)).toEqual([
      'x',
      'hidden',
      'CON_',
      'a b c',
      'Untitled',
      'https h a',
      `${'é'.repeat(30)}…${'é'.repeat(29)}`,
    ]);
    const name = createNamer(['pets']);
    expect([name('Pets'), name('PETS')]).toEqual(['Pets 2', 'PETS 3']);
  });

  test('requests of one name have their methods in their file names', async () => {
    const { paths } = await imported(
      postman([
        { name: 'act', request: 'h' },
        { name: 'act', request: { method: 'post', url: 'h' } },
        { name: 'act', item: [] },
        { name: 'GET me', request: 'h' },
        { name: 'GET me', request: 'h' },
        { name: 'other', request: 'h' },
      ]),
    );
    expect(paths).toEqual([
      '01 GET act.pelm',
      '02 POST act.pelm',
      '04 GET me.pelm',
      '05 GET me.pelm',
      '06 other.pelm',
    ]);
  });
});

describe('OpenAPI', () => {
  const api = (path: string, operation: object, rest = {}) => ({
    openapi: '3.1.0',
    paths: { [path]: { post: operation } },
    ...rest,
  });
  const json = (schema: object) => ({
    requestBody: { content: { 'text/xml': {}, 'application/json': { schema } } },
  });

  test.each([
    ['path', 'simple', true, { r: 1, g: 2 }, '/r={c.r},g={c.g}', 'path-table c.r=1 c.g=2'],
    ['path', 'label', true, [1, 2], '/.{c}.{c.2}', 'path-table c=1 c.2=2'],
    ['path', 'matrix', false, [1, 2], '/;c={c},{c.2}', 'path-table c=1 c.2=2'],
    ['path', 'matrix', true, [1, 2], '/;c={c};c={c.2}', 'path-table c=1 c.2=2'],
    ['query', undefined, undefined, [1, 2], '/', 'query-table c=1 c=2'],
    ['query', 'form', false, { r: 1 }, '/', 'query-table c=r,1'],
    ['query', 'pipeDelimited', false, [1, 2], '/', 'query-table c=1|2'],
    ['query', 'deepObject', true, { r: 1 }, '/', 'query-table c[r]=1'],
    ['header', undefined, true, { r: 1, g: 2 }, '/', 'headers-table c=r=1,g=2'],
  ])('a %s parameter in the style %s, exploded: %s', async (place, style, explode, example, path, rows) => {
    const parameters = [{ name: 'c', in: place, required: true, style, explode, example }];
    const { requests } = await imported(api(place === 'path' ? '/{c}' : '/', { parameters }));
    expect(requests).toEqual([[`request POST {{baseUrl}}${path}`, rows]]);
  });

  test('servers become environments, and the first security that can be sent gets empty private variables', async () => {
    const { requests, paths, environment } = await imported(
      api(
        '/a',
        {
          tags: ['T'],
          operationId: 'make',
          security: [{ oidc: [] }, { jwt: [], id: [] }],
          // Made-up values of these would replace the real ones.
          parameters: ['Accept', 'Authorization'].map((name) => ({
            name,
            in: 'header',
            required: true,
            schema: { type: 'string' },
          })),
        },
        {
          info: { title: 'Museum of the Redwood Coast' },
          servers: [{ url: 'https://{region}.h/', variables: { region: { default: 'eu' } } }],
          components: {
            securitySchemes: {
              oidc: { type: 'openIdConnect' },
              jwt: { type: 'http', scheme: 'Bearer' },
              id: { type: 'apiKey', in: 'query', name: 'app' },
            },
          },
        },
      ),
    );
    expect(paths).toEqual(['T/make.pelm']);
    expect(requests[0]?.slice(1)).toEqual([
      'query-table app={{museum_of_the_id}}',
      'auth bearer token={{museum_of_the_jwt_token}}',
    ]);
    expect(environment).toMatchObject({
      privateVars: { museum_of_the_jwt_token: '', museum_of_the_id: '' },
      children: [{ publicVars: { baseUrl: 'https://eu.h' } }],
    });
  });

  test('operations that ask for different scopes share one token', async () => {
    const flows = { clientCredentials: { tokenUrl: 'http://h/token', scopes: { read: '', write: '' } } };
    const { requests } = await imported({
      openapi: '3.1.0',
      info: { title: 'Pets' },
      paths: { '/a': { get: { security: [{ o: ['read'] }] }, post: { security: [{ o: ['write'] }] } } },
      components: { securitySchemes: { o: { type: 'oauth2', flows } } },
    });
    const logins = requests.map((blocks) => blocks.find((block) => block.startsWith('auth'))?.split(' '));
    expect(logins.map((login) => login?.at(-1))).toEqual(['scope=read', 'scope=write']);
    expect(logins.map((login) => login?.[2])).toEqual(['pets_m_oauth2', 'pets_m_oauth2']);
  });

  test('no baseUrl is asked for where every operation has its own server', async () => {
    const { environment, report } = await imported(api('/a', { servers: [{ url: 'https://h' }] }));
    expect([environment, report]).toEqual([undefined, '']);
  });

  test('a sample has no read-only fields, and survives circles, huge bounds and references that fail', async () => {
    const properties = {
      id: { type: 'integer', readOnly: true },
      self: { $ref: '#' },
      many: { type: 'array', minItems: 1e9, items: { const: 1 } },
      remote: { $ref: 'https://u:pw@h/a.json' },
      system: { $ref: '/etc/passwd' },
      missing: { $ref: '#/nowhere' },
    };
    const { requests, report } = await imported(api('/a', json({ $ref: 'pet.json' })), {
      '/p/pet.json': JSON.stringify({ properties }),
    });
    expect(requests[0]?.[1]?.replace(/\s/g, '')).toMatch(
      /^json_body\{"self":.*"many":\[1,1,1],"remote":null,"system":null,"missing":null}$/,
    );
    for (const name of ['https://h/a.json', '/etc/passwd', '#/nowhere'])
      expect(report).toContain(`The $ref to ${name}`);
  });

  test('a sample has the inner fields of lists, and leaves out read-only relations at once', async () => {
    const line = { properties: { product: { type: 'string' }, quantity: { type: 'integer' } } };
    const names = [...'abcdefghijkl'];
    const definitions = names.map((_, index) => {
      const relation = { readOnly: true, allOf: [{ $ref: `#/definitions/${index + 1}` }] };
      const relations = Object.fromEntries(names.map((name) => [name, relation]));
      return { type: 'object', properties: { lines: { type: 'array', items: line }, ...relations } };
    });
    const { requests } = await imported(api('/a', json({ $ref: '#/definitions/0' }), { definitions }));
    expect(requests[0]?.[1]?.replace(/\s/g, '')).toBe(
      'json_body{"lines":[{"product":"string","quantity":0}]}',
    );
  });

  test('schemas may refer to each other in a long circle, with fields beside the reference', async () => {
    const definitions = Array.from({ length: 600 }, (_, index) => ({
      properties: {
        id: { const: index },
        next: { $ref: `#/definitions/${(index + 1) % 600}`, properties: { own: { const: 'x' } } },
      },
    }));
    const { requests } = await imported(api('/a', json({ $ref: '#/definitions/599' }), { definitions }));
    expect(requests[0]?.[1]?.replace(/\s/g, '')).toMatch(
      /^json_body\{"id":599,"next":\{"id":0,"next":\{"id":1,.*"own":"x"\},"own":"x"\}/,
    );
  });

  const body = '{"application/json": {"example": {"id": 1234567890123456789, "x": "{1234567890123456789}"}}}';
  test.each([
    `{"openapi": "3.0.0", "paths": {"/a": {"post": {"requestBody": {"content": ${body}}}}}}`,
    `openapi: 3.0.0\npaths: {/a: {post: {requestBody: {content: ${body}}}}}`,
  ])('a 64-bit id keeps its digits: %#', async (source) => {
    const { requests } = await imported(source);
    expect(requests[0]?.[1]?.replace(/\s/g, '')).toBe(
      'json_body{"id":1234567890123456789,"x":"{1234567890123456789}"}',
    );
  });

  test('Swagger 2 has its forms and list formats in parameters', async () => {
    const parameters = [
      { name: 'ids', in: 'query', type: 'array', collectionFormat: 'ssv', default: [1, 2] },
      { name: 'note', in: 'formData', type: 'string', required: true },
      { name: 'photo', in: 'formData', type: 'file' },
    ];
    const { requests, environment } = await imported({
      swagger: '2.0',
      host: 'h',
      basePath: '/v2',
      paths: { '/a': { post: { parameters } } },
    });
    expect(requests[0]?.slice(1)).toEqual(['query-table #ids=1 2', 'multipart-table note=string #photo=']);
    expect(environment?.children?.[0]?.publicVars).toEqual({ baseUrl: 'https://h/v2' });
  });
});

test('Insomnia 4: order, nested variables, tags, and a gRPC call with its proto file', async () => {
  const tags = [
    "{% response 'body', 'r', 'b64::JC5pZA==::46b', 'never', 60 %}",
    "{% response 'header', 'gone', 'X-Id' %}",
    "{% faker 'person', 'iban', 'fullName' %}",
    "{% faker 'randomCity' %}",
  ];
  const resource = (_type: string, _id: string, parentId: string | null, rest: object) => ({
    _type,
    _id,
    parentId,
    ...rest,
  });
  const { requests, environment, protoFiles, report } = await imported({
    __export_format: 4,
    resources: [
      resource('grpc_request', 'g', 'w', {
        metaSortKey: 2,
        url: 'h:1',
        protoFileId: 'p',
        protoMethodName: '/a.S/Watch',
      }),
      resource('request', 'r', 'w', {
        metaSortKey: 1,
        name: 'Login',
        url: `h/{{ _.user.name }}/${tags.join('/')}`,
      }),
      resource('workspace', 'w', null, { name: 'W' }),
      resource('proto_file', 'p', 'w', { name: '../s.proto', protoText: 'rpc Watch(A) returns (stream B);' }),
      resource('environment', 'e', 'w', { data: { user: { name: 'a', id: 1 } } }),
      resource('environment', 's', 'e', { name: 'Staging', isPrivate: true, data: { user: { name: 'b' } } }),
      resource('environment', 'l', 'e', { name: 'Live', data: { token: 'c' } }),
    ],
  });
  expect(requests).toEqual([
    [
      'request GET h/{{w_m_user_name}}/{{w_n_unconverted_response}}/{{w_n_unconverted_response_2}}/{{$faker.person.fullName}}/{{$faker.location.city}}',
    ],
    ['socket-request GRPC h:1', 'grpc-call server_streaming W/protos/Untitled/s.proto'],
  ]);
  expect(report).toContain(
    '{{w_n_unconverted_response}} stands for "$.id" in a response. Capture it in the request "Login"',
  );
  expect(report).toContain('"X-Id" in a response. Capture it where it is received');
  expect(protoFiles.map(({ path }) => path)).toEqual(['protos/Untitled/s.proto']);
  expect(environment).toMatchObject({
    publicVars: { 'user.name': 'a', 'user.id': '1', w_m_user_name: '{{user.name}}' },
    children: [
      { path: ['staging'], privateVars: { 'user.name': 'b' } },
      { path: ['live'], publicVars: {}, privateVars: { token: 'c' } },
    ],
  });
});

test('Insomnia 5: a folder passes on its headers to a WebSocket', async () => {
  const children = [{ url: 'wss://h', meta: { id: 'ws-req_1' } }];
  const { requests } = await imported({
    type: 'collection.insomnia.rest/5.0',
    collection: [{ headers: pairs({ A: '1' }, 'name'), children }],
  });
  expect(requests).toEqual([['socket-request WSS wss://h', 'headers-table A=1']]);
});

test.each([true, false])('Insomnia: a login with credentialsInBody %s', async (credentialsInBody) => {
  const authentication = { type: 'oauth2', accessTokenUrl: 'http://t', credentialsInBody };
  const { texts } = await imported({
    type: 'collection.insomnia.rest/5.0',
    collection: [{ url: 'http://h', meta: { id: 'req_1' }, authentication }],
  });
  expect(texts[0]).toContain(credentialsInBody ? 'client_secret_post' : 'client_secret_basic');
});

test("Bruno's two exports give the same request", async () => {
  const [url, headers] = ['h/{{process.env.ID}}?a=1', pairs({ A: '1' }, 'name')];
  const checks = { 'res.status': 'eq 200', "res.headers['x-a']": 'neq "b"', 'res.body': 'isArray' };
  const params = [{ name: 'a', value: '1', type: 'query' }];
  const asJson = {
    root: { request: { headers, auth: { mode: 'bearer', bearer: { token: '{{t}}' } } } },
    items: [
      {
        type: 'http',
        request: {
          url,
          params,
          method: 'PUT',
          auth: { mode: 'inherit' },
          body: { mode: 'json', json: '{}' },
          assertions: pairs(checks, 'name'),
        },
      },
    ],
  };
  const assertions = Object.entries(checks).map(([expression, check]) => ({
    expression,
    operator: check.split(' ')[0],
    value: check.split(' ')[1],
  }));
  const asYaml = {
    opencollection: '1.0.0',
    request: { headers, auth: { type: 'bearer', token: '{{t}}' } },
    items: [
      {
        info: { type: 'http' },
        http: { url, params, method: 'PUT', auth: 'inherit', body: { type: 'json', data: '{}' } },
        runtime: { assertions },
      },
    ],
  };
  for (const source of [asJson, asYaml]) {
    const { requests, report } = await imported(source);
    expect(requests).toEqual([
      [
        'request PUT h/{{ID}}',
        'query-table a=1',
        'headers-table A=1',
        'auth bearer token={{t}}',
        'json_body {}',
        'assertions-table status== 200 headers.x-a=!= b',
      ],
    ]);
    expect(report).toContain('Assertions without a counterpart were left out: res.body');
  }
});

test('a value is asked for only where a request needs it', async () => {
  const variables = pairs({ used: '{{missing}}', unused: '{{baseUrl}}' }, 'name');
  const { report } = await imported({
    items: [{ type: 'http', request: { url: 'h/{{used}}' } }],
    environments: [{ name: 'E', variables }],
  });
  expect(report).toBe('No value for {{missing}}.');
});

test("HAR: a folder for each host, without the sender's own headers", async () => {
  const headers = pairs({ ':path': '/a', Host: 'h', Accept: '*/*', cookie: 'a=1;b=2' }, 'name');
  const postData = { mimeType: 'application/x-www-form-urlencoded', text: 'user=a+b&password=c' };
  const upload = { url: 'http://h:81/b', bodySize: -1, headers: pairs({ 'Content-Length': '9' }, 'name') };
  const entries = [
    { request: { url: 'data:,' } },
    { request: { method: 'POST', url: 'http://h:81/a', headers, postData } },
    { request: { method: 'PUT', ...upload } },
  ];
  const { requests, paths, environment, report } = await imported({ log: { entries } });
  expect(paths).toEqual(['01 h 81/01 POST a.pelm', '01 h 81/02 PUT b.pelm']);
  expect(requests[0]?.slice(1)).toEqual([
    'headers-table Accept=*/*',
    'cookies-table a={{source_m_a}}',
    'url-table user=a b password={{source_m_password}}',
  ]);
  expect(environment?.privateVars).toEqual({ source_m_a: '1;b=2', source_m_password: 'c' });
  expect(report).toMatch(/Entry 1 was left out[\s\S]*The recording lacks its body\./);
});

const bomb = Array.from(
  { length: 12 },
  (_, level) => `a${level + 1}: &a${level + 1} [${`*a${level},`.repeat(9)}]`,
).join('\n');
test.each([
  ['{\n"item": [\n{"name": "secret', 'The JSON is broken at line 3.'],
  ['openapi: 3.0.0\na: b: c', 'The YAML is broken at line 2'],
  [`openapi: 3.0.0\na0: &a0 x\n${bomb}`, 'repeat each other without end'],
  [
    '{"item": [], "info": {"schema": "https://schema.getpostman.com/json/collection/v3.0.0/"}}',
    'version 3.0 of the Postman',
  ],
  ['{"__export_format": 3}', 'version 3 of the Insomnia'],
  ['{"swaggerVersion": "1.2"}', 'version 1.2 of the OpenAPI'],
  [
    'opencollection: 1.0.0\nbundled: false\nconfig: {environments: [{name: a}]}',
    'Export the collection into one file',
  ],
  ['{"version": "1", "name": "C", "type": "collection"}', 'Export the collection into one file'],
  ['{"item": [{"name": "a", "request": 5}, {"item": []}]}', 'no variables. "a" was left out: It is neither'],
  ['openapi: 3.0.0\npaths: {}', 'It holds no requests'],
])('a source is refused with its reason: %#', (text, reason) =>
  expect(imported(text)).rejects.toThrow(reason),
);

test.each([
  ['a.yaml', '\uFEFFopenapi: "3.1.0"', true],
  ['a.json', `{"paths":{"a":"${'x'.repeat(1_000_000)}"},"swagger":"2.0"}`, true],
  ['a.json', '{"items":[{"request":{},"type":"http"}]}', true],
  ['a.yaml', `components:\n  a: { $ref: '#/components/schemas/b' }\n${' '.repeat(512 * 1024)}`, true],
  ['a.yaml', "components:\n  schemas:\n    a: { $ref: '#/components/schemas/b' }", false],
  ['a.har', '{"log":{"entries":[]}}', true],
  ['package.json', '{"dependencies":{"openapi":"^1.0.0"}}', false],
  ['notes.md', 'openapi: 3.0.0', false],
  ['bruno.json', '{"version": "1"}', true],
])('the button shows by marks: %s %#', (title, text, isShown) =>
  expect(looksImportable(title, text)).toBe(isShown),
);
