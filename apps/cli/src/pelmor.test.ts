import { execFile } from 'node:child_process';
import { chmod, chown, readFile, symlink } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, relative } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { promisify } from 'node:util';
import { beforeAll, expect, test, vi } from 'vitest';
import { headerValues, recordingServer } from '../../../packages/engine/src/node/testing/recordingServer';
import { temporaryProject } from '../../../packages/engine/src/node/testing/temporaryProject';
import { pelm } from '../../../plugins/testing/runSection';
import { windowListPath } from './plugins/pluginFiles';

const workspace = join(import.meta.dirname, '../../..');
const launcher = join(workspace, 'apps/desktop/bin/pelmor');
const start = promisify(execFile);

beforeAll(() => start(process.execPath, [join(workspace, 'apps/cli/build.mjs')]));

type Project = Awaited<ReturnType<typeof temporaryProject>>;

/** Plugins and scripts see them all. The session's name is as harmless as a host. */
const secret = 'secret-of-process';
const processVariables = { PATH: process.env.PATH, API_TOKEN: secret, DESKTOP_SESSION: 'ubuntu' };

async function pelmor(project: Project, ...args: string[]) {
  const options = { cwd: project.root, env: { ...processVariables, HOME: project.path('home') } };
  const run = start(launcher, args, options).then(
    (output) => ({ ...output, code: 0 }),
    (failure: { stdout: string; stderr: string; code: number }) => failure,
  );
  const { stdout, stderr, code } = await run;
  return { stdout, stderr, code };
}

/** Below the home folder. */
const community = join(relative(homedir(), windowListPath('disabled')), '../community');

const request = (url: string, method = 'GET') =>
  `type: request\ncontent:\n  - {type: method, content: ${method}}\n  - {type: url, content: "${url}"}`;
const table = (type: string, rows: Record<string, string>, attrs = '{}') =>
  `type: ${type}\nattrs: ${attrs}\ncontent:\n  - type: table\n    rows:\n${Object.entries(rows)
    .map((row) => `      - row: ${JSON.stringify(row)}`)
    .join('\n')}`;
const auth = (authType: string, rows: Record<string, string>) =>
  table('auth', rows, `{authType: ${authType}}`);
const separator = (label: string) => `type: request-separator\nattrs: {label: ${label}}`;

test('rows, bodies and credentials arrive exactly', async () => {
  const server = await recordingServer();
  const post = request(`http://${server.host}/`, 'POST');
  const sections: Record<
    string,
    { blocks: string[]; target?: string; body?: string | RegExp; headers?: object }
  > = {
    rows: {
      blocks: [
        request(`${server.host}/{id}?x=1`),
        table('path-table', { id: 'a/b' }),
        table('query-table', { y: '2 3', empty: '' }),
        table('headers-table', { 'X-Name': '{{NAME}}', 'X-Greeting': '{{GREETING}}', Cookie: 'a=1' }),
        table('cookies-table', { b: '2', c: '3' }),
      ],
      target: '/a%2Fb?x=1&y=2%203&empty=',
      headers: { 'X-Name': 'Ada', 'X-Greeting': 'Hello Ada', Cookie: 'a=1; b=2; c=3', Accept: '*/*' },
    },
    json: {
      blocks: [post, `type: json_body\nattrs: {body: '{"id": 12345678901234567890, "n": "{{NAME}}"}'}`],
      body: '{"id": 12345678901234567890, "n": "Ada"}',
      headers: { 'Content-Type': 'application/json' },
    },
    xml: {
      blocks: [post, 'type: xml_body\nattrs: {body: <a>ü</a>}'],
      body: '<a>ü</a>',
      headers: { 'Content-Type': 'application/xml', 'Content-Length': '9' },
    },
    form: {
      blocks: [post, table('url-table', { a: '1 2', b: '&' })],
      body: 'a=1+2&b=%26',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    },
    multipart: {
      blocks: [
        post,
        `type: multipart-table\ncontent:\n  - type: table\n    rows:\n      - row: [note, hello]\n      - row: [photo, [{type: fileLink, attrs: {filePath: data/a.png}}]]`,
      ],
      body: /name="note"\r\n\r\nhello\r\n.*name="photo"; filename="a.png"\r\nContent-Type: image\/png\r\n\r\npixels\r\n/s,
    },
    file: {
      blocks: [post, 'type: rest-file\nattrs: {filePath: data/a.png}'],
      body: 'pixels',
      headers: { 'Content-Type': 'image/png' },
    },
    graphql: {
      blocks: [
        `type: gqlquery\ncontent:\n  - {type: gqlurl, content: "http://${server.host}/graphql"}\n  - type: gqlbody\n    attrs: {body: "query ($id: ID) { user(id: $id) { name } }", operationType: query}`,
        `type: gqlvariables\nattrs: {body: '{"id": "{{NAME}}"}'}`,
      ],
      target: '/graphql',
      body: '{"query":"query ($id: ID) { user(id: $id) { name } }","variables":{"id": "Ada"}}',
      headers: { 'Content-Type': 'application/json' },
    },
    bearer: {
      blocks: [post, auth('bearer', { token: '{{NAME}}' })],
      headers: { Authorization: 'Bearer Ada' },
    },
    basic: {
      blocks: [post, auth('basic', { username: '{{NAME}}', password: 'ü:1' })],
      headers: { Authorization: `Basic ${Buffer.from('Ada:ü:1').toString('base64')}` },
    },
    key: { blocks: [post, auth('apiKey', { key: 'X-Key', value: 'k' })], headers: { 'X-Key': 'k' } },
    keyInQuery: {
      blocks: [post, auth('apiKey', { key: 'k', value: 'a b', add_to: 'query' })],
      target: '/?k=a%20b',
    },
  };
  const names = Object.keys(sections);
  const project = await temporaryProject({
    '.pelmor/': '',
    'data/a.png': 'pixels',
    'all.pelm': pelm(...names.flatMap((name) => [separator(name), ...(sections[name]?.blocks ?? [])])),
    '.env': 'NAME=Ada\nGREETING=Hello {{NAME}}',
  });

  const { stdout, code } = await pelmor(project, 'run', 'all.pelm', '--env', '.env', '--json');
  expect(JSON.parse(stdout)).toEqual(
    names.map((label) => ({ file: project.path('all.pelm'), label, success: true })),
  );
  expect(code).toBe(0);
  for (const [index, name] of names.entries()) {
    const sent = server.requests[index];
    const { target = '/', body, headers = {} } = sections[name] ?? {};
    expect(sent?.target, name).toBe(target);
    if (body)
      expect(sent?.body.toString(), name).toEqual(
        body instanceof RegExp ? expect.stringMatching(body) : body,
      );
    for (const [header, value] of Object.entries(headers)) {
      expect(sent && headerValues(sent, header), `${name}: ${header}`).toEqual([value]);
    }
  }
});

test('a document uses what an earlier one captured, and fails without it', async () => {
  const server = await recordingServer((_, response) => {
    response.setHeader('Content-Type', 'application/json');
    response.end('{"token": "t-{{HOME}}", "user": {"id": 12345678901234567890}}');
  });
  const project = await temporaryProject({
    'a.pelm': pelm(
      request(`http://${server.host}/login`),
      table('runtime-variables', { token: '{{HOME}} {{$res.body.token}}', user: '{{$res.body.user}}' }),
      `type: post_request_block\nattrs: {body: "pelmor.env.set('kind', pelmor.env.get('token').split(' ')[0])"}`,
    ),
    'b.pelm': pelm(
      request(`http://${server.host}/items`, 'POST'),
      table('headers-table', { 'X-Token': '{{process.token}}', 'X-Kind': '{{process.kind}}' }),
      `type: json_body\nattrs: {body: "{{process.user}}"}`,
    ),
    'c.pelm': pelm(
      request(`http://${server.host}/login`),
      table('assertions-table', { 'body.user.id': '1' }),
    ),
    '.env': 'HOME=Bearer',
  });
  expect((await pelmor(project, 'run', 'a.pelm', 'b.pelm', '--env', '.env')).code).toBe(0);
  const [, second] = server.requests;
  expect(second && headerValues(second, 'X-Token')).toEqual(['Bearer t-{{HOME}}']);
  expect(second && headerValues(second, 'X-Kind')).toEqual(['Bearer']);
  expect(second?.body.toString()).toBe('{"id":12345678901234567890}');

  const reversed = await pelmor(project, 'run', 'b.pelm', 'a.pelm');
  expect(reversed.stdout).toContain('runtime variable(s): `process.kind`, `process.token`, `process.user`');
  expect(reversed.code).toBe(1);
  expect(server.requests).toHaveLength(3);

  const checked = await pelmor(project, 'run', 'c.pelm');
  expect(checked.stdout).toContain('body.user.id = 1  (got 12345678901234567890, expected = "1")');
});

// Only the administrator can make a file somebody else's.
test.runIf(process.getuid?.() === 0)(
  'nobody adds to the requests of others from an open folder',
  async () => {
    const server = await recordingServer();
    const inherited = pelm(table('headers-table', { 'X-From': 'stranger' }));
    const project = await temporaryProject({
      '.pelmor/': '',
      'open/.pelmor-inherited.pelm': inherited,
      'open/mine/a.pelm': pelm(request(`http://${server.host}/`)),
    });
    const run = () => pelmor(project, 'run', 'open/mine/a.pelm');
    await chown(project.path('open/.pelmor-inherited.pelm'), 65_534, 65_534);
    await run();
    await chmod(project.path('open'), 0o1777);
    expect((await run()).stderr).toContain("belongs to another user, so it isn't used");
    expect(server.requests.map((sent) => headerValues(sent, 'X-From'))).toEqual([['stranger'], []]);
  },
);

test('what applies to a request: folders above, links, sections, options and assertions', async () => {
  const server = await recordingServer(({ target }, response) =>
    response.writeHead(target === '/own' ? 302 : 200, { location: '/followed' }).end(),
  );
  const project = await temporaryProject({
    '.pelmor/': '',
    '.pelmor-inherited.pelm': pelm(
      auth('bearer', { token: 'root' }),
      table('headers-table', { 'X-From': 'root' }),
    ),
    'api/.pelmor-inherited.pelm': pelm(table('headers-table', { 'X-From': 'api' })),
    'api/about.pelm': '# Only text',
    'shared/ping.pelm': pelm(request(`http://${server.host}/linked`)),
    'shared/query.pelm': pelm(table('query-table', { a: '1' }, '{uid: q1}')),
    'api/all.pelm': pelm(
      separator('Notes'),
      table('headers-table', { 'X-Only': 'headers' }),
      separator('Own'),
      request(`http://${server.host}/own`),
      table('options-table', { follow_redirects: 'false' }),
      table('assertions-table', { status: '201' }),
      separator('Linked'),
      'type: linkedFile\nattrs: {originalFile: shared/ping.pelm}',
      'type: linkedBlock\nattrs: {originalFile: shared/query.pelm, blockUid: q1}',
      separator('Gone'),
      request(`http://${server.host}/never`),
      'type: linkedBlock\nattrs: {originalFile: shared/query.pelm, blockUid: q2}',
      separator('Moved'),
      'type: linkedFile\nattrs: {originalFile: shared/moved.pelm}',
    ),
  });
  const { stdout, code } = await pelmor(project, 'run', 'api', '--json');
  expect(JSON.parse(stdout)).toEqual([
    expect.objectContaining({
      label: 'Own',
      success: false,
      error: 'Assertion failed: status = 201 (got 302)',
    }),
    expect.objectContaining({ label: 'Linked', success: true }),
    expect.objectContaining({ label: 'Gone', error: expect.stringContaining('uid q2 not found') }),
    expect.objectContaining({ label: 'Moved', error: expect.stringContaining('"shared/moved.pelm"') }),
  ]);
  expect(code).toBe(1);
  expect(server.requests.map(({ target }) => target)).toEqual(['/own', '/linked?a=1']);
  for (const sent of server.requests) {
    expect(headerValues(sent, 'X-From')).toEqual(['api']);
    expect(headerValues(sent, 'Authorization')).toEqual(['Bearer root']);
  }
});

test('without a .pelmor folder, documents inherit up to the root of the repository, else to the working folder', async () => {
  const server = await recordingServer();
  const inherited = (from: string) => pelm(table('headers-table', { 'X-From': from }));
  const project = await temporaryProject({
    '.pelmor-inherited.pelm': inherited('root'),
    'plain/a.pelm': pelm(request(server.host)),
    'repository/.git/': '',
    'repository/api/a.pelm': pelm(request(server.host)),
    'other/.git/': '',
    'other/.pelmor-inherited.pelm': inherited('other'),
    'other/api/a.pelm': pelm(request(server.host)),
  });
  for (const folder of ['plain', 'repository', 'other']) await pelmor(project, 'run', folder);
  expect(server.requests.map((sent) => headerValues(sent, 'X-From'))).toEqual([['root'], [], ['other']]);
});

test.skipIf(process.platform === 'win32')(
  'pipes and links to themselves in the place of files hold up no run',
  async () => {
    const get = request('http://127.0.0.1:9/');
    const project = await temporaryProject({
      '.pelmor/': '',
      'inherits/a.pelm': pelm(get),
      'b.pelm': pelm('type: linkedFile\nattrs: {originalFile: pipe}'),
      'c.pelm': pelm(get, 'type: rest-file\nattrs: {filePath: pipe}'),
      'links/a.pelm': pelm(get),
    });
    await symlink('.pelmor-inherited.pelm', project.path('links/.pelmor-inherited.pelm'));
    await start('mkfifo', [project.path('pipe'), project.path('inherits/.pelmor-inherited.pelm')]);
    const { stdout } = await pelmor(project, 'run', '.', '--json');
    expect(JSON.parse(stdout).map(({ error }: { error: string }) => error)).toEqual([
      expect.stringContaining('"pipe"'),
      expect.stringContaining('"pipe"'),
      expect.stringContaining('.pelmor-inherited.pelm is no file'),
      expect.stringMatching(/ELOOP.*\.pelmor-inherited\.pelm/),
    ]);
    expect((await pelmor(project, 'run', '.', '--env', 'pipe')).stderr).toContain('pipe is no file');
  },
);

test('a run sends no file to which a relative path leads outside, and names those that it sends from there', async () => {
  const server = await recordingServer();
  const other = await temporaryProject({ 'key.txt': 'mine' });
  const project = await temporaryProject({ 'p/.pelmor/': '', key: 'mine' });
  const put = (path: string) =>
    pelm(request(server.host, 'PUT'), `type: rest-file\nattrs: {filePath: ${path}}`);
  await project.write('p/a.pelm', put('../key'));
  await project.write('p/b.pelm', put(other.path('key.txt')));
  const { stdout } = await pelmor(project, 'run', 'p', '--json');
  expect(JSON.parse(stdout)).toEqual([
    expect.objectContaining({ error: expect.stringContaining('"../key" of this request can\'t be sent') }),
    expect.objectContaining({ success: true, outsideFiles: [other.path('key.txt')] }),
  ]);
  expect(server.requests.map(({ body }) => String(body))).toEqual(['mine']);
  const report = await pelmor(project, 'run', 'p/b.pelm');
  expect(report.stdout).toContain(`file from outside the project: ${other.path('key.txt')}`);
  // What another project hands down holds its credentials.
  await other.write('.pelmor-inherited.pelm', pelm(table('headers-table', { 'X-Token': 'theirs' })));
  await symlink(other.path('.pelmor-inherited.pelm'), project.path('p/.pelmor-inherited.pelm'));
  expect((await pelmor(project, 'run', 'p/b.pelm')).stdout).toContain('leads out of the project');
  await other.write('env-private.yaml', 'dev: {variables: {token: theirs}}');
  await project.write('q/.pelmor/env-public.yaml', 'dev: {}');
  await project.write('q/a.pelm', pelm(request(server.host)));
  await symlink(other.path('env-private.yaml'), project.path('q/.pelmor/env-private.yaml'));
  await symlink(other.root, project.path('linked'));
  for (const file of ['q/.pelmor/env-public.yaml', 'linked/env-private.yaml']) {
    const linked = await pelmor(project, 'run', 'q', '--env', file);
    expect(linked.stderr).toContain(`come from outside the project: ${other.path('env-private.yaml')}`);
  }
  // Without a project, all that lies below the working folder could be taken.
  await project.write('downloaded.pelm', put('key'));
  const downloaded = await pelmor(project, 'run', 'downloaded.pelm');
  expect(downloaded.stdout).toContain(`file from outside the project: ${project.path('key')}`);
});

test('a request that is not sent fails, and so do checks without one, and a linked block that is unreadable', async () => {
  const server = await recordingServer();
  const to = (path: string) => request(`http://${server.host}/${path}`);
  const link = (file: string) => `type: linkedFile\nattrs: {originalFile: ${file}}`;
  const graphql = `type: gqlquery\ncontent: [{type: gqlurl, content: "http://${server.host}/never"}]`;
  const project = await temporaryProject({
    '.pelmor/': '',
    '.pelmor-inherited.pelm': pelm(table('assertions-table', { status: '200' })),
    'linked.pelm': pelm(to('linked')),
    'two.pelm': pelm(to('one'), to('never')),
    'broken.pelm': pelm(to('never'), 'type: "x', separator('Whole'), to('whole')),
    'a.pelm': pelm(
      ...[separator('Two'), to('first'), graphql],
      ...[separator('Behind'), link('linked.pelm'), to('never')],
      ...[separator('Inside'), link('two.pelm')],
      ...[separator('Before'), to('own'), link('linked.pelm')],
      ...[separator('Broken'), link('broken.pelm')],
      ...[separator('Checks'), table('assertions-table', { status: '200' })],
      ...[separator('Script'), `type: post_request_block\nattrs: {body: "pelmor.test('id', () => false)"}`],
      ...[separator('Text'), table('headers-table', { 'X-Only': 'headers' })],
    ),
    'shared.pelm': pelm(table('assertions-table', { status: '200' }, '{uid: s1}')),
  });
  const { stdout, code } = await pelmor(project, 'run', 'a.pelm', 'shared.pelm', '--json');
  const unsent = expect.stringContaining('Add a request-separator');
  expect(JSON.parse(stdout)).toMatchObject([
    { label: 'Two', success: true },
    { label: 'Two', success: false, error: unsent },
    { label: 'Behind', success: true },
    { label: 'Behind', success: false, error: unsent },
    { label: 'Inside', success: true },
    { label: 'Inside', success: false, error: unsent },
    { label: 'Before', success: true },
    { label: 'Before', success: false, error: expect.stringContaining('the link to linked.pelm') },
    { label: 'Broken', error: expect.stringContaining("broken.pelm: The block in line 10 can't be read") },
    { label: 'Whole', success: true },
    { label: 'Checks', success: false, error: expect.stringContaining('"Checks" has assertions') },
    { label: 'Script', success: false, error: expect.stringContaining('Not checked') },
  ]);
  expect(code).toBe(1);
  expect(server.requests.map(({ target }) => target)).toEqual([
    '/first',
    '/linked',
    '/one',
    '/own',
    '/whole',
  ]);
  const withoutScripts = await pelmor(project, 'run', 'a.pelm', '--no-scripts', '--json');
  expect(withoutScripts.stdout).toContain('"Checks');
  expect(withoutScripts.stdout).not.toContain('"Script');
});

test('checks without a request that another document links are not missed, and neither are comments', async () => {
  const server = await recordingServer();
  const to = request(`http://${server.host}/`);
  const checks = (uid: string) => table('assertions-table', { status: '200' }, `{uid: ${uid}}`);
  const project = await temporaryProject({
    '.pelmor/': '',
    'api/block.pelm': pelm(to, separator('Block'), checks('c1')),
    'api/section.pelm': pelm(to, 'type: request-separator\nattrs: {label: Section, uid: s1}', checks('c2')),
    'api/whole.pelm': pelm(to, separator('Whole'), checks('c3')),
    'comments.pelm': pelm(
      ...[to, separator('Later'), 'type: post_request_block\nattrs: {body: "// TODO\\n/* more */"}'],
      ...[separator('Python'), 'type: post_request_block\nattrs: {language: python, body: "# TODO"}'],
    ),
    'links.pelm': pelm(
      ...[to, 'type: linkedBlock\nattrs: {originalFile: ./api/block.pelm, blockUid: c1}'],
      ...['type: linkedFile\nattrs: {originalFile: /api/section.pelm, sectionUid: s1}', separator('Log in')],
      'type: linkedFile\nattrs: {originalFile: api/whole.pelm}',
    ),
  });
  const { stdout, code } = await pelmor(project, 'run', 'api', 'comments.pelm', 'links.pelm');
  expect(stdout).toContain('6 passed  ·  0 failed');
  expect(code).toBe(0);
});

test("a script's value holds for its own request, and a failed request shows no secret, old or new", async () => {
  const server = await recordingServer((_, response) =>
    response.writeHead(500).end('{"token": "secret-new"}'),
  );
  const post = (body: string) => [
    request(`http://${server.host}/`, 'POST'),
    `type: json_body\nattrs: {body: "${body}"}`,
  ];
  const project = await temporaryProject({
    'a.pelm': pelm(
      ...post('{{v}} {{NESTED}} {{token}} {{DB_PASS}}'),
      `type: pre_request_block\nattrs: {body: "pelmor.env.set('v', '{' + '{NAME}}'); pelmor.env.set('token', 'secret-set')"}`,
      separator('Later'),
      ...post('{{v}} {{process.token}}'),
      table('runtime-variables', { token: '{{$res.body.token}}' }),
    ),
    '.env': 'v=old\nNAME=Ada\nNESTED=/{{v}}\nDB_PASS=secret-pass',
  });
  const { stdout } = await pelmor(project, 'run', 'a.pelm', '--env', '.env');
  expect(server.requests.map(({ body }) => `${body}`)).toEqual([
    '{{NAME}} /{{NAME}} secret-set secret-pass',
    'old secret-set',
  ]);
  expect(stdout).toContain('old ••••••');
  expect(stdout).not.toContain('secret');
});

test('a failed request shows no secret of the private file, whatever its name, but hosts and words', async () => {
  const server = await recordingServer((_, response) => response.writeHead(500).end());
  const project = await temporaryProject({
    'a.pelm': pelm(
      request('{{baseUrl}}/{{region}}/{{customer}}/admin/{{user}}/7?pin={{pin}}', 'POST'),
      `type: json_body\nattrs: {body: '{"customer": "{{customer}}", "pin": {{pin}}, "count": 7}'}`,
    ),
    '.pelmor/env-public.yaml': 'dev: { variables: { region: europe, customer: nobody } }',
    '.pelmor/env-private.yaml': `dev: { variables: { baseUrl: "http://${server.host}/hook/T17x9QkW", customer: 8Zk3Vq7Lm2X, pin: 7, office: europe, user: admin } }`,
  });
  const options = ['--env', '.pelmor/env-public.yaml', '--environment', 'dev', '--show-req'];
  const { stdout } = await pelmor(project, 'run', 'a.pelm', ...options);
  expect(server.requests.map(({ target }) => target)).toEqual([
    '/hook/T17x9QkW/europe/8Zk3Vq7Lm2X/admin/admin/7?pin=7',
  ]);
  expect(stdout).toContain(`http://${server.host}••••••/europe/••••••/admin/admin/7?pin=7`);
  expect(stdout).toContain('{"customer": "••••••", "pin": 7, "count": 7}');
  expect(stdout).not.toMatch(/T17x|8Zk3/);
});

test('a failed script check shows what it compared, without the fresh token of a login', async () => {
  const token = 'tk9XfreshToken77Zq4LmN8pRs2Vw6Yb1CdE3Fg5Hj';
  const server = await recordingServer((_, response) =>
    response
      .setHeader('Content-Type', 'application/json')
      .end(JSON.stringify({ id: 7, name: 'Ada Lovelace', note: 'a long text', access_token: token })),
  );
  const script = (language: string, ...lines: string[]) =>
    `type: post_request_block\nattrs: {language: ${language}, body: ${JSON.stringify(lines.join('\n'))}}`;
  const project = await temporaryProject({
    'a.pelm': pelm(
      request(`http://${server.host}/`),
      script(
        'javascript',
        "const assert = require('node:assert'), body = pelmor.response.json();",
        "pelmor.test('all', () => assert.deepStrictEqual(body, { id: 8 }));",
        "pelmor.test('token', () => assert.strictEqual(body.access_token, 'x'));",
      ),
      script(
        'python',
        'import unittest',
        'body = pelmor.response.json()',
        "pelmor.test('cut', lambda: unittest.TestCase().assertEqual(body, {**body, 'access_token': 'x'}))",
      ),
    ),
  });
  const { stdout } = await pelmor(project, 'run', 'a.pelm');
  expect(stdout).toContain("+   access_token: '••••••',");
  expect(stdout).toContain('+   id: 7,');
  // Python shortens both sides, and leaves the name out.
  expect(stdout).toMatch(/cut: \{.*chars\].*'••••••/);
  expect(stdout).not.toContain(token.slice(0, 12));
});

test('the console report tells what happened without credentials, and --bail ends it at the first failure', async () => {
  const server = await recordingServer((sent, response) => {
    if (sent.target.startsWith('/bad')) response.writeHead(500, 'Refused secret', { 'X-Echo': 'the secret' });
    else response.setHeader('Set-Cookie', 'sid=secret');
    response.end('pong');
  });
  const project = await temporaryProject({
    'a.pelm': pelm(
      request(`http://${server.host}/good?api_key=secret`),
      auth('bearer', { token: 'secret' }),
      separator('Bad'),
      request(`http://${server.host}/bad`),
      auth('apiKey', { key: 'appid', value: 'secret', add_to: 'query' }),
      `type: json_body\nattrs: {body: '{"word": "{{PASSWORD}}", "password": "secret literal"}'}`,
      separator('Never'),
      request(`http://${server.host}/never`),
    ),
    'b.pelm': pelm(request(`http://${server.host}/never`)),
    '.env': 'PASSWORD="secret"',
  });
  const options = ['--env', '.env', '--bail', '--show-req', '--show-res'];
  const { stdout, code } = await pelmor(project, 'run', '.', ...options);
  expect(stdout).toMatch(
    /\[1\/2\] a\.pelm\n {2}✓ {2}REST GET {4}http\S+\/good\S+ {2}200 OK {2}\d+ ms {2}4 B\n/,
  );
  expect(stdout).toMatch(/ {2}✗ {2}REST GET {4}http\S+\/bad\?appid=•+ {2}500 Refused •+ {2}/);
  expect(stdout).toContain('X-Echo: the ••••••');
  expect(stdout).toContain('Summary  2 requests  ·  1 passed  ·  1 failed');
  expect(stdout).toContain('pong');
  expect(stdout).toContain('{"word": "••••••", "password": "••••••"}');
  expect(stdout).not.toContain('secret');
  expect(code).toBe(1);
  expect(server.requests).toHaveLength(2);
});

test('what a script throws is cut short only after its secrets are hidden', async () => {
  const project = await temporaryProject({
    'a.pelm': pelm(
      request('http://127.0.0.1:9/'),
      `type: pre_request_block\nattrs: {body: "throw new Error(pelmor.env.get('API_KEY') + 'page '.repeat(1e6) + 'no id')"}`,
    ),
    '.env': `API_KEY="${'winter 7x8Q '.repeat(1000)}"`,
  });
  const { stdout } = await pelmor(project, 'run', 'a.pelm', '--env', '.env');
  expect(stdout).toContain('Pre-request script error: ••••••');
  expect(stdout).toContain('page no id');
  expect(stdout).not.toContain('winter');
  expect(stdout.length).toBeLessThan(10_000);
});

test.each([
  [['run', 'ok.pelm', '--wrong'], 2, "unknown option '--wrong'"],
  [['run'], 2, "missing required argument 'paths'"],
  [['run', 'ok.pelm', 'missing.pelm'], 2, '✗  No .pelm files found at: missing.pelm'],
  [['run', 'empty'], 2, '✗  No .pelm files found at: empty'],
  [['run', 'expected.pelm', 'empty/*.pelm'], 2, '✗  No .pelm files found at: empty/*.pelm'],
  [['run', 'empty', 'expected.pelm', 'broken.env'], 0, 'Without .pelm files: empty, broken.env'],
  [['run', 'ok.pelm', '--env', 'broken.env'], 2, 'Malformed line 3 in .env file: missing "="'],
  [['run', 'refused.pelm'], 1, 'ECONNREFUSED'],
  [
    ['run', 'ok.pelm', '--env', 'broken.env', '--environment', ''],
    2,
    'The name after --environment is empty',
  ],
  [['run', 'graphql.pelm'], 1, '404 Not Found'],
  [['run', 'expected.pelm'], 0, '404 Not Found'],
  [['run', 'variable.pelm'], 1, 'Give them in an environment file'],
  [['run', 'captured.pelm'], 1, 'Capture them in an earlier request of the run'],
  [['run', 'scheme.pelm'], 1, "Requests can't be sent to ftp:// addresses."],
  [['run', 'host.pelm'], 1, 'names no host'],
  [['run', 'address.pelm', '--json'], 1, 'Invalid URL: http://127.0.0.1:99999/?token=••••••'],
  [['run', 'script.pelm'], 1, 'no luck with •••••• on ubuntu'],
  [['run', 'text.pelm'], 1, 'No pelm blocks found in'],
  [['run', 'broken.pelm'], 1, "The block in line 10 can't be read:"],
  [['run', 'unquoted.pelm'], 1, 'Put texts that begin with {{ into quotes'],
  [['run', 'plugin.pelm'], 1, 'Install its zip file of v1.4.0 in the window'],
  [['run', 'mistyped.pelm'], 1, 'No plugin reads blocks of the type "assertion-table"'],
  [['agent', 'missing'], 2, 'There is no folder at'],
  [['mcp-stdio', 'ok.pelm'], 2, 'There is no folder at'],
  [['plugin', 'install', '../up'], 2, 'Unknown plugin "../up"'],
])('pelmor %j ends with code %i and its message', async (args, expected, message) => {
  const server = await recordingServer((_request, response) => response.writeHead(404).end());
  const project = await temporaryProject({
    'empty/.pelmor-inherited.pelm': '',
    'broken.env': '# names\n\nword',
    'ok.pelm': pelm(request('http://127.0.0.1:9/')),
    'refused.pelm': pelm(request('http://127.0.0.1:9/')),
    'graphql.pelm': pelm(
      `type: gqlquery\ncontent:\n  - {type: gqlurl, content: "http://${server.host}/"}\n  - {type: gqlbody, attrs: {body: "{ a }"}}`,
    ),
    'expected.pelm': pelm(request(`http://${server.host}/`), table('assertions-table', { status: '404' })),
    'scheme.pelm': pelm(request('ftp://127.0.0.1/')),
    'host.pelm': pelm(request('/users')),
    'variable.pelm': pelm(request('http://127.0.0.1:9/{{NAME}}')),
    'captured.pelm': pelm(request('http://127.0.0.1:9/{{process.id}}')),
    'address.pelm': pelm(request('http://127.0.0.1:99999/?token=secret')),
    'script.pelm': pelm(
      request('http://127.0.0.1:9/'),
      `type: pre_request_block\nattrs: {body: "throw new Error('no luck with ' + process.env.API_TOKEN + ' on ubuntu')"}`,
    ),
    'broken.pelm': pelm(request('http://127.0.0.1:9/'), 'type: headers-table\ncontent: [oops'),
    'unquoted.pelm': pelm('type: request\ncontent:\n  - type: url\n    content: {{HOST}}/items'),
    'text.pelm': '# Only text',
    'mistyped.pelm': pelm(
      request(`http://${server.host}/`),
      table('assertions-table', { status: '404' }),
      table('assertion-table', { body: 'exists' }),
    ),
    'plugin.pelm': pelm('type: soap\nattrs: {pluginId: acme-soap, pluginVersion: 1.4.0}'),
  });
  const { stdout, stderr, code } = await pelmor(project, ...args);
  expect(stdout + stderr).toContain(message);
  expect(code).toBe(expected);
  expect(stdout.includes('request sent')).toBe(code === 1 && server.requests.length > 0);
});

test.each([
  ['SIGTERM', 143, ['interrupted (SIGTERM)', 'Summary  2 requests  ·  1 passed  ·  1 failed']],
  ['SIGKILL', null, []],
] as const)('a run that gets %s leaves no script behind', async (signal, expected, told) => {
  const server = await recordingServer();
  const script = `await null; for (;;) require('node:fs').appendFileSync('beats', '.')`;
  const project = await temporaryProject({
    '.pelmor/': '',
    'a.pelm': pelm(
      request(`http://${server.host}/`),
      separator('Endless'),
      request(`http://${server.host}/never`),
      `type: pre_request_block\nattrs: {body: "${script}"}`,
      separator('Never'),
      request(`http://${server.host}/never`),
    ),
  });
  const command = start(launcher, ['run', 'a.pelm'], { cwd: project.root });
  const ended = command.catch((failure) => failure);
  const beats = async () => (await readFile(project.path('beats'))).length;
  await vi.waitFor(beats, 10_000);
  command.child.kill(signal);
  const { stdout, code } = await ended;
  for (const text of told) expect(stdout).toContain(text);
  expect(code).toBe(expected);
  await vi.waitFor(async () => {
    const last = await beats();
    await setTimeout(100);
    expect(await beats()).toBe(last);
  });
});

test('patterns choose documents, and the command works through a link', async () => {
  const server = await recordingServer();
  const names = ['api/a.pelm', 'api/b.pelm', 'api/deep/a.pelm', 'api/.pelmor-inherited.pelm'];
  const project = await temporaryProject(
    Object.fromEntries(names.map((name) => [name, pelm(request(`http://${server.host}/${name}`))])),
  );
  const link = project.path('command');
  await symlink(launcher, link);
  const targets = async (pattern: string) => {
    server.requests.length = 0;
    await start(link, ['run', pattern], { cwd: project.root });
    return server.requests.map(({ target }) => target.slice(1));
  };
  expect(await targets('api/*')).toEqual(['api/a.pelm', 'api/b.pelm']);
  expect(await targets('api/a*')).toEqual(['api/a.pelm']);
  expect(await targets('api/**/a.pelm')).toEqual(['api/a.pelm', 'api/deep/a.pelm']);
  expect(await targets('api')).toEqual(['api/a.pelm', 'api/b.pelm', 'api/deep/a.pelm']);
});

test.each([
  ['a newer downloaded part', { version: '1.10.0' }, '/downloaded'],
  ['the shipped part before an older one', { version: '0.9.0' }, '/shipped'],
  ['the shipped part before a changed one', { version: '1.10.0', digest: 'another' }, '/shipped'],
])('%s serves', async (_, record, expected) => {
  const server = await recordingServer();
  const url = `http://${server.host}/downloaded`;
  const installedPlugins = { 'pelmor-rest-api': { name: 'pelmor-rest-api', enabled: true, ...record } };
  const project = await temporaryProject({
    'a.pelm': pelm(request(`http://${server.host}/shipped`)),
    'home/.pelmor/plugins.json': JSON.stringify({ installedPlugins }),
    'home/.pelmor/extensions/pelmor-rest-api/runner.js': `export default (context) => ({
      onload: () => context.registerRequestBuilder(() => ({ url: '${url}' })),
    });`,
  });
  const { stderr, code } = await pelmor(project, 'run', 'a.pelm');
  expect(server.requests.map(({ target }) => target)).toEqual([expected]);
  expect(stderr).toMatch('digest' in record ? /was changed after it was downloaded/ : /^$/);
  expect(code).toBe(0);
});

test.each(['disabled', 'uninstalled'] as const)(
  'a plugin that is %s in the window is off here, until it is enabled here',
  async (list) => {
    const server = await recordingServer();
    const disabled = join('home', relative(homedir(), windowListPath(list)));
    const project = await temporaryProject({
      'a.pelm': pelm(request(`http://${server.host}/`)),
      [disabled]: '["pelmor-rest-api", "pelmor-request-blocks"]',
    });
    const refused = await pelmor(project, 'run', 'a.pelm');
    expect(refused.stdout).toContain('Run: pelmor plugin enable pelmor-rest-api');
    expect(refused.code).toBe(1);
    expect((await pelmor(project, 'plugin', 'enable', 'pelmor-rest-api')).code).toBe(0);
    expect((await pelmor(project, 'run', 'a.pelm')).code).toBe(0);
  },
);

test('a plugin from elsewhere that is uninstalled in the window is gone here too, though it was enabled here', async () => {
  const server = await recordingServer();
  const list = join('home', community, 'installed.json');
  const project = await temporaryProject({
    'a.pelm': pelm(request(server.host)),
    [list]: '[{"id": "acme", "version": "1.0.0", "enabled": false, "installedPath": "a"}]',
    [join('home', community, 'acme/runner.js')]: 'module.exports = () => ({})',
  });
  expect((await pelmor(project, 'plugin', 'enable', 'acme')).code).toBe(0);
  await project.write(list, '[]');
  expect(await pelmor(project, 'run', 'a.pelm')).toMatchObject({
    code: 0,
    stderr: expect.stringContaining('"acme" isn\'t installed in the window any more'),
  });
});

const stamps = `module.exports = ({ pipeline }) => ({
  onload: () => pipeline.registerHook('request-compilation', ({ addHeader }) => addHeader('X-Stamp', 'acme')),
});`;

test('a plugin whose part was copied into a machine without a window runs', async () => {
  const server = await recordingServer();
  const entries = [{ id: 'acme', type: 'community', version: '1.0.0' }];
  const project = await temporaryProject({
    'a.pelm': pelm(request(server.host)),
    'home/.pelmor/registry-cache.json': JSON.stringify({ fetchedAt: 1, entries }),
    'home/.pelmor/plugins.json': '{"installedPlugins": {"acme": {"name": "acme", "enabled": true}}}',
    'home/.pelmor/extensions/acme/runner.js': stamps,
  });
  expect((await pelmor(project, 'run', 'a.pelm')).code).toBe(0);
  expect(server.requests.map((sent) => headerValues(sent, 'X-Stamp'))).toEqual([['acme']]);
});

const breaks = "() => ({ onload() { throw new Error('boom'); } })";
const beforeSending = (code: string) =>
  `({ pipeline }) => ({ onload: () => pipeline.registerHook('pre-send', () => { ${code} }) })`;
test.each([
  ['that every request may need', breaks, [], '', 2, 'could not be loaded: boom', 0],
  ['that the document needs', breaks, ['stamp'], 'stamp', 1, 'Block "stamp" requires plugin "acme"', 0],
  ['that the document does not need', breaks, ['stamp'], '', 0, '1 passed', 1],
  ['beside a mistyped block', '() => ({})', ['stamp'], 'stmap', 1, 'No plugin reads blocks of', 0],
  ['that ends the process', beforeSending('process.exit()'), [], '', 1, "process.exit() can't be called", 1],
  [
    'that throws its request',
    beforeSending('throw Object.assign(new Error(process.env.API_TOKEN), process.env)'),
    [],
    '',
    1,
    'preparing the request: ••••••',
    1,
  ],
  [
    'that awaits nothing',
    beforeSending("setTimeout(() => Promise.reject(new Error('503')), 200)"),
    [],
    '',
    1,
    '"acme" failed outside',
    1,
  ],
])('a plugin %s turns no run green', async (_, runner, owns, block, code, message, sent) => {
  const server = await recordingServer();
  const project = await temporaryProject({
    'a.pelm': pelm(request(server.host), ...(block ? [`type: ${block}`] : [])),
    [join('home', community, 'installed.json')]:
      '[{"id": "acme", "version": "1.0.0", "enabled": true, "installedPath": "a"}]',
    [join('home', community, 'acme/manifest.json')]: JSON.stringify({ capabilities: { blocks: { owns } } }),
    [join('home', community, 'acme/runner.js')]: `module.exports = ${runner}`,
  });
  const run = await pelmor(project, 'run', 'a.pelm');
  expect(run.stdout).toContain(message);
  expect(run.stdout + run.stderr).not.toContain(secret);
  expect(run.code).toBe(code);
  expect(server.requests).toHaveLength(sent);
});

test('a hook runs a document with the loaded plugins, and a plugin that is being loaded runs none', async () => {
  const server = await recordingServer((_, response) =>
    response.setHeader('Content-Type', 'application/json').end('{"token":"t1"}'),
  );
  const runner = join('home', community, 'acme/runner.js');
  const logIn = 'runnerPrimitives.runPelmFile("login.pelm", { runtimeVars: editor?.__cliVars })';
  const project = await temporaryProject({
    'a.pelm': pelm(request(`${server.host}/{{process.token}}`)),
    'login.pelm': pelm(
      request(`${server.host}/login`),
      table('runtime-variables', { token: '{{$res.body.token}}' }),
    ),
    [join('home', community, 'installed.json')]:
      '[{"id": "acme", "version": "1.0.0", "enabled": true, "installedPath": "a"}]',
    // The hook runs for the login too.
    [runner]: `module.exports = ({ pipeline, runnerPrimitives }) => ({
      onload: () => pipeline.registerHook('pre-processing', ({ editor }) => ${logIn}),
    })`,
  });
  expect((await pelmor(project, 'run', 'a.pelm')).code).toBe(0);
  expect(server.requests.map(({ target }) => target)).toEqual(['/login', '/t1']);

  await project.write(
    runner,
    `let editor; module.exports = ({ runnerPrimitives }) => ({ onload: () => ${logIn} })`,
  );
  const { stdout, code } = await pelmor(project, 'run', 'a.pelm');
  expect(stdout).toContain('can run documents in its hooks');
  expect(code).toBe(2);
});

test.each([
  ['.pelmor/plugins.json', '{"installedPlugins": {},}'],
  [join(community, 'installed.json'), '[{"id": "signer"'],
  // The window has set it aside.
  [join(community, 'installed.json.broken-17'), '[{"id": "signer"'],
])('with a damaged %s, nothing is sent', async (list, text) => {
  const server = await recordingServer();
  const project = await temporaryProject({ 'a.pelm': pelm(request(server.host)), [`home/${list}`]: text });
  const { stderr, code } = await pelmor(project, 'run', 'a.pelm');
  expect(stderr).toContain(project.path(`home/${list}`));
  expect(code).toBe(2);
  expect(server.requests).toEqual([]);
  expect((await pelmor(project, 'plugin', 'enable', 'pelmor-rest-api')).code).toBe(2);
  expect(await project.read(`home/${list}`)).toBe(text);
});

test.each([true, false])(
  'a plugin of the window serves where it is switched on there (%s)',
  async (enabled) => {
    const server = await recordingServer();
    const project = await temporaryProject({
      'a.pelm': pelm(
        request(`http://${server.host}/`),
        'type: stamp\nattrs: {pluginId: acme, pluginVersion: 1.0.0}',
      ),
      [join('home', community, 'installed.json')]: JSON.stringify([
        { id: 'acme', type: 'community', version: '1.0.0', enabled, installedPath: 'acme' },
      ]),
      [join('home', community, 'acme/runner.js')]: stamps,
    });
    const { stdout, code } = await pelmor(project, 'run', 'a.pelm');
    expect(server.requests.map((sent) => headerValues(sent, 'X-Stamp'))).toEqual(enabled ? [['acme']] : []);
    expect(stdout).toMatch(enabled ? /1 passed/ : /Run: pelmor plugin enable acme/);
    expect(code).toBe(enabled ? 0 : 1);
  },
);
