/*
 * Clones over real HTTP from two servers on this machine. `home` asks for the token and hands
 * requests to git's own CGI backend, while `other` plays a foreign host that notes every login it
 * is sent and lets nobody in. The tests check what a clone reports and where it lands, and that
 * the token remains neither in the project's git configuration nor in the helper folder, nor
 * reaches the other host.
 */
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { readdir, readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';
import { TestRepository } from '../testing/TestRepository';

/**
 * Dollar sign, quote, backticks and backslash all mean something to a shell, so the token arrives
 * intact only if it is never expanded by one on its way to git.
 */
const TOKEN = "to$ken'`id`\\";

let core: TestCore;
let servers: Server[];
/** The first asks for the token; the second is another host, to which the first sends "/moved.git". */
let [home, other] = ['', ''];
const loginsAtOther: string[] = [];

function serveGit(request: IncomingMessage, response: ServerResponse): void {
  const { pathname, search } = new URL(request.url ?? '', home);
  // Comes before the login check, so the redirect is sent with or without a token.
  if (pathname.startsWith('/moved.git')) {
    response.writeHead(302, { Location: `${other}${request.url}` }).end();
  } else if (request.headers.authorization !== `Basic ${btoa(`oauth2:${TOKEN}`)}`) {
    response.writeHead(401, { 'WWW-Authenticate': 'Basic' }).end();
  } else {
    // The variables by which a CGI program learns of its request. `GIT_HTTP_EXPORT_ALL` serves
    // repositories that carry no export marker file.
    const env = {
      ...process.env,
      GIT_PROJECT_ROOT: join(core.folder, 'served'),
      GIT_HTTP_EXPORT_ALL: '1',
      PATH_INFO: pathname,
      QUERY_STRING: search.slice(1),
      REQUEST_METHOD: request.method,
      CONTENT_TYPE: request.headers['content-type'],
    };
    // Latin-1 in both directions keeps the bytes of packed objects, which UTF-8 decoding would
    // destroy.
    const backend = execFile('git', ['http-backend'], { env, encoding: 'latin1' }, (_failure, output) => {
      const head = output.slice(0, output.indexOf('\r\n\r\n'));
      const headers = Object.fromEntries(head.split('\r\n').map((line) => line.split(': ')));
      // A CGI program states its status as a header: "404 Not Found" is parsed to 404, and without
      // the header the answer is 200. The body starts 4 characters after the head, behind the
      // blank line.
      response.writeHead(Number.parseInt(headers.Status ?? '200', 10), headers);
      response.end(output.slice(head.length + 4), 'latin1');
    });
    // The backend may exit before it has read the whole body; without a listener, the write error
    // would end the test process.
    if (backend.stdin) request.pipe(backend.stdin.on('error', () => {}));
  }
}

beforeAll(async () => {
  core = await startTestCore();
  TestRepository.create(join(core.folder, 'served/api.git')).commit('first', { 'a.pelm': 'a' });
  TestRepository.create(join(core.folder, 'served/empty.git'), '--bare');
  const stranger = createServer(({ headers }, response) => {
    if (headers.authorization) loginsAtOther.push(headers.authorization);
    response.writeHead(401, { 'WWW-Authenticate': 'Basic' }).end();
  });
  servers = [createServer(serveGit), stranger];
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await Promise.all(servers.map((server) => once(server.listen(0, '127.0.0.1'), 'listening')));
  [home = '', other = ''] = servers.map(
    (server) => `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
  );
});
afterAll(async () => {
  for (const server of servers) server.close();
  await core.close();
});

test('a clone becomes a new project, or a free folder of the open one, and leaves its token nowhere', async () => {
  const progress = core.next('git:clone:progress');
  const project = join(core.folder, 'home/Pelmor/api');
  expect(await core.bridge.git.clone(`${home}/api.git`, { token: TOKEN })).toEqual({
    clonedPath: project,
    clonedInPlace: false,
    isNewProject: true,
    lfsWarning: false,
    emptyRepo: false,
  });
  expect(await progress).toEqual([
    { stage: expect.stringContaining('objects'), progress: expect.any(Number) },
  ]);
  expect(await readFile(join(project, '.pelmor/.pelmor-projects'), 'utf8')).toBe('{"project":"api"}');
  expect(await readFile(join(project, '.git/config'), 'utf8')).not.toMatch(/to\$ken|helper/);

  await core.bridge.state.setActiveProject(project);
  await core.bridge.git.listRepos();
  // The first clone takes the folder "empty", so the second has to move on to "empty-1".
  await core.bridge.git.clone(`${home}/empty.git`, { token: TOKEN });
  expect(await core.bridge.git.clone(`${home}/empty.git`, { token: TOKEN })).toMatchObject({
    clonedPath: join(project, 'empty-1'),
    isNewProject: false,
    emptyRepo: true,
  });
  expect((await core.bridge.git.listRepos()).repos.map(({ name }) => name)).toEqual([
    'api',
    'empty',
    'empty-1',
  ]);
  expect(await readdir(join(core.folder, 'user-data/git-helpers'))).toEqual([]);
});

// "/moved.git" ends at the other host, whose 401 reads as a rejected token although none was sent
// there. The last address would be an option to git, not a URL, and is refused for that.
test.each([
  ['/api.git', undefined, 'This repository needs authentication.'],
  ['/api.git', 'wrong', 'The access token was rejected.'],
  ['/missing.git', TOKEN, "Repository not found, or your access token can't see it."],
  ['/moved.git', TOKEN, 'The access token was rejected.'],
  ['ssh://git@host/a/b', TOKEN, 'Access tokens only work with HTTPS URLs.'],
  ['git@host:a/b', TOKEN, 'Invalid repository URL. For token authentication'],
  ['--upload-pack=id', undefined, 'no name that git can take'],
])('a clone of %s with the token %s fails with its sentence', async (address, token, sentence) => {
  const url = address.startsWith('/') ? home + address : address;
  await expect(core.bridge.git.clone(url, { token })).rejects.toThrow(sentence);
  expect(loginsAtOther).toEqual([]);
  expect(await readdir(join(core.folder, 'user-data/git-helpers'))).toEqual([]);
});
