/*
 * Sends one document through the window, a coding agent's session and the command-line run, and
 * compares the values that reach the server. The names table is both the source of the requests
 * and the expectation, so a new case needs an entry there and, unless it is to be refused, a
 * definition in one of the files written at the start. The three passes share one recording
 * server, and takeSent empties its list after each, so their order can change but none may overlap
 * another.
 */
import { recordingServer } from '@pelmor/engine/node/testing/recordingServer';
import { afterEach, expect, test } from 'vitest';
import { pelmor, startAgentSession } from './agentSession';
import { Application } from './harness';
import { request, separator, table } from './requestDocuments';

let application: Application;
afterEach(() => application.close());

/** What is sent for each name; undefined where the request is refused. A run reads no `.env` file by itself. */
const names: Record<string, { value?: string; inRun?: string | undefined }> = {
  public: { value: 'p-1' },
  private: { value: 's-1' },
  overridden: { value: 's-2' },
  defaultOfTeam: { value: 'p-2' },
  inherited: { value: 'i-1' },
  ofChild: { value: 'c-1' },
  aliased: { value: 'a-1' },
  merged: { value: 'm-1' },
  aboveMerged: { value: 'c-2' },
  number: { value: '0123' },
  madeOfOthers: { value: 'p-1/s-1' },
  empty: { value: '' },
  inRootToo: { value: 'c-3' },
  onlyInRoot: { value: 'r-1', inRun: undefined },
  quotedInRoot: { value: 'say "hi"', inRun: undefined },
  inFoldersToo: { value: 'f-2', inRun: 'c-4' },
  onlyInFolder: { value: 'f-3', inRun: undefined },
  'process.captured': { value: 'r-9' },
  withoutValue: {},
  unknown: {},
};
/**
 * The environment is dev.eu.west, and the nearest level wins: ofChild is i-2 in eu but c-1 in
 * west. What west merges gives way to its own keys, so aboveMerged is c-2 and not m-2. The
 * unquoted 0123 has to stay text and not become 123.
 */
const publicFile = `
base: { variables: &base { aliased: a-1 } }
more: { variables: &more { merged: m-1, aboveMerged: m-2 } }
dev:
  variables: *base
  children:
    eu:
      variables: { public: p-1, overridden: p-1, defaultOfTeam: p-2, inherited: i-1, ofChild: i-2 }
      children:
        west:
          variables:
            <<: *more
            aboveMerged: c-2
            ofChild: c-1
            number: 0123
            madeOfOthers: "{{public}}/{{private}}"
            empty: ""
            inRootToo: c-3
            inFoldersToo: c-4
            withoutValue:`;
/**
 * Private values go above public ones, so overridden is s-2 and not p-1. An empty private entry
 * does not hide the public one: defaultOfTeam stays p-2.
 */
const privateFile =
  'dev: { children: { eu: { variables: { private: s-1, overridden: s-2, defaultOfTeam: } } } }';

test('window, command and coding agents send the same values, or refuse the same names', async () => {
  // Every response carries the same id, which the table after the login request captures;
  // process.captured is r-9 for that reason.
  const server = await recordingServer((_, response) =>
    response.setHeader('Content-Type', 'application/json').end('{"id":"r-9"}'),
  );
  // The name goes into the path and the value into the query, so a wrong value can still be traced
  // to its variable.
  const sections = Object.keys(names).map(
    (name) => separator(name) + request('GET', `http://${server.host}/${name}?{{${name}}}`),
  );
  const login = request('GET', `http://${server.host}/login`);
  application = await Application.start({
    files: {
      '.pelmor/env-public.yaml': publicFile,
      '.pelmor/env-private.yaml': privateFile,
      '.env': 'inRootToo=r-0\nonlyInRoot=r-1\nquotedInRoot=say "hi"',
      'api/.env': 'inFoldersToo=f-1\nonlyInFolder=f-3',
      'api/v1/.env': 'inFoldersToo=f-2',
      'api/v1/a.pelm': `${login}${table('runtime-variables', { captured: '{{$res.body.id}}' })}${sections.join('')}`,
    },
  });
  const { page, home } = application;
  const project = application.project ?? '';
  const takeSent = () =>
    Object.fromEntries(
      server.requests.splice(0).flatMap(({ target }) => {
        // "/empty?" yields the name with an empty value, which differs from a request that was
        // never sent. "/login" is no key of the table and is dropped.
        const [, name = '', value = ''] = /^\/(.+?)(?:\?(.*))?$/.exec(target) ?? [];
        return name in names ? [[name, decodeURIComponent(value)]] : [];
      }),
    );
  const expected = Object.fromEntries(
    Object.entries(names).flatMap(([name, { value }]) => (value === undefined ? [] : [[name, value]])),
  );

  await page.evaluate('bridge.env.setActive("dev.eu.west")');
  await application.open('api/v1/a.pelm');
  await page.getByRole('button', { name: 'Run All' }).click();
  // Eighteen of the twenty names have a value, and the login request makes nineteen. The two
  // others are refused before anything is sent.
  await expect.poll(() => server.requests.length, { timeout: 30_000 }).toBe(19);
  expect(takeSent()).toEqual(expected);

  expect((await pelmor(project, home, 'agent')).code).toBe(0);
  const { ask } = await startAgentSession(project, { HOME: home });
  await ask('select_environment', { profile: 'default', environment: 'dev.eu.west' });
  const { results } = await ask('run_request', { filePath: 'api/v1/a.pelm' });
  expect(takeSent()).toEqual(expected);
  expect(results.filter(({ result }: { result: { error?: string } }) => result.error)).toMatchObject([
    { label: 'withoutValue', result: { error: expect.stringContaining('`withoutValue`') } },
    { label: 'unknown', result: { error: expect.stringContaining('`unknown`') } },
  ]);

  // The run is given its environment file by path and the environment with slashes, where the
  // window and the agent take dots.
  const choice = ['--env', '.pelmor/env-public.yaml', '--environment', 'dev/eu/west'];
  await pelmor(project, home, 'run', 'api/v1/a.pelm', ...choice);
  expect(takeSent()).toEqual(
    Object.fromEntries(
      Object.entries(names).flatMap(([name, { value, ...other }]) => {
        // Asks for the key and not for its value, since inRun: undefined means "refused in a run"
        // while a missing key means "same as elsewhere". So inFoldersToo is c-4 here, and
        // onlyInRoot is not expected at all.
        const inRun = 'inRun' in other ? other.inRun : value;
        return inRun === undefined ? [] : [[name, inRun]];
      }),
    ),
  );
});
