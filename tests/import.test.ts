/*
 * Imports collections, environments and API descriptions through the application's own button, and
 * checks the notices, the files written and what a recording server receives from the imported
 * request. Each test starts one application with its files and works with the helpers bound to it.
 * Pressing Import doesn't wait for the result, so each press is followed by a wait for its notice
 * before files are read.
 */
import { existsSync } from 'node:fs';
import { readdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { headerValues, recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';

async function start(files: Record<string, string>) {
  const application = await Application.start({ files });
  // Registered right after the start, so the application is closed also when the test fails.
  onTestFinished(() => application.close());
  const { page } = application;
  const path = (name: string) => join(application.project ?? '', name);
  return {
    application,
    page,
    path,
    read: (name: string) => readFile(path(name), 'utf8'),
    async press(name: string) {
      await application.open(name);
      await page.getByRole('button', { name: 'Import', exact: true }).click();
    },
  };
}

test('a collection and its environment are imported, send what the source would, and overwrite nothing', async () => {
  const { host, requests } = await recordingServer();
  // A description that tries to become more than text: it contains a fenced block in the
  // documents' own format, with a script in it, and an open tag. The block types checked later
  // show that it arrives as a code block and a paragraph.
  const hostile =
    'Notes\n\n```pelm\n---\ntype: pre_request_block\nattrs: { body: evil() }\n---\n```\n\n<pre>';
  const collection = {
    info: { name: 'Shop', _postman_id: '1' },
    auth: {
      type: 'basic',
      basic: [
        { key: 'username', value: 'ada' },
        { key: 'password', value: 'folder-pass' },
      ],
    },
    item: [
      {
        name: '../../x',
        request: {
          method: 'POST',
          description: hostile,
          url: { raw: '{{host}}/users/:id?q=a%20b', variable: [{ key: 'id', value: '7' }] },
          header: ['1', '2'].map((value) => ({ key: 'Tag', value })),
          body: { mode: 'raw', raw: '<pre>a</pre>', options: { raw: { language: 'html' } } },
        },
      },
    ],
  };
  const environment = {
    name: 'Shop local',
    _postman_variable_scope: 'environment',
    values: [{ key: 'host', value: host }],
  };
  // The collection starts with a byte order mark, which a plain JSON.parse would refuse.
  const { application, page, path, read, press } = await start({
    'shop.json': `\uFEFF${JSON.stringify(collection)}`,
    'local.json': JSON.stringify(environment),
    // Its secrets are for other servers than the collection's.
    '.pelmor/env-public.yaml': 'local: { variables: { host: other } }',
  });

  await press('shop.json');
  await page.getByText('Imported 1 request into "Shop", with 1 point to check.').waitFor();
  await page.getByText('No value for {{host}}.').waitFor();
  // The request is named "../../x". Only the x is left in the file name, and the folder holds
  // nothing else but the report.
  expect(await readdir(path('Shop'))).toEqual(['01 x.pelm', 'Import report.md']);
  expect(await read('Shop/Import report.md')).toContain('the environment "Shop"');
  // The password belongs in the private file alone, so the public one and the document are both
  // searched for it.
  expect(await read('.pelmor/env-private.yaml')).toContain('folder-pass');
  expect((await read('.pelmor/env-public.yaml')) + (await read('Shop/01 x.pelm'))).not.toContain(
    'folder-pass',
  );

  // The choice waits for the user, also while the chosen one is missing.
  await page.evaluate(`bridge.env.setActive('gone')`);
  await press('local.json');
  // The option is found only if it is already selected, so this also checks which one is
  // suggested.
  await page.getByRole('option', { name: /Shop/, selected: true }).click();
  await page.getByText('Imported the environment "Shop local". Choose the environment "Shop local').waitFor();

  const document = await DocumentDriver.open(application, 'Shop/01 x.pelm');
  expect(await document.blockTypes()).toMatch(
    /^heading paragraph codeBlock paragraph request path-table query-table headers-table auth text_body/,
  );
  await page.getByText('/users/{id}').click();
  // This environment has a host as well, but it isn't one of the import's. The send has to stop
  // with a notice instead of taking the password there.
  await page.evaluate(`bridge.env.setActive('local')`);
  await document.press('Control+Enter');
  await page.getByText(/Choose the environment "Shop" or "Shop local"/).waitFor();
  await page.getByRole('alert').getByRole('button', { name: 'Select Environment' }).click();
  await page.getByRole('option', { name: /Shop local/ }).click();
  await document.press('Control+Enter');
  // Enter was pressed twice, and a count of 1 shows that the first press sent nothing.
  await expect.poll(() => requests.length, { timeout: 20_000 }).toBe(1);
  const [sent] = requests;
  // The 7 replaces the path parameter, and %20 arrives as it was written, without being encoded
  // again.
  expect([sent?.method, sent?.target, String(sent?.body)]).toEqual([
    'POST',
    '/users/7?q=a%20b',
    '<pre>a</pre>',
  ]);
  // The two Tag headers of the collection arrive as one joined value, and the content type follows
  // from the language of the raw body.
  expect(
    ['Authorization', 'Tag', 'Content-Type'].flatMap((name) => sent && headerValues(sent, name)),
  ).toEqual([`Basic ${btoa('ada:folder-pass')}`, '1, 2', 'text/html']);
  // Closes the first document, so that the address clicked below is the one in the second import's
  // document.
  await document.press('Control+w');

  await press('shop.json');
  await page.getByText('Imported 1 request into "Shop 2"').waitFor();
  expect(await read('.pelmor/env-public.yaml')).toContain('shop-2:');
  // A later export can be sent with the environments of the first.
  await application.open('Shop 2/01 x.pelm');
  await page.getByText('/users/{id}').click();
  await document.press('Control+Enter');
  await expect.poll(() => requests.length, { timeout: 20_000 }).toBe(2);
  // Equal headers include Authorization, so the second import sends the same credentials although
  // "Shop local" came with the first.
  expect(requests[1]?.headers).toEqual(sent?.headers);
});

test('a broken file and a locked project write nothing, and a $ref reads nothing outside the project', async () => {
  // Gives an operation in YAML's short form on one line, whose body schema is a reference to the
  // given file.
  const post = (file: string) =>
    `{ post: { requestBody: { content: { application/json: { schema: { $ref: "${file}" } } } } } }`;
  const { application, page, path, read, press } = await start({
    'cut.json': '{\n"openapi": "3.0.0",\n"paths": {',
    'api.yaml': `openapi: 3.0.0\ninfo: { title: API }\npaths:\n  /a: ${post('pet.yaml')}\n  /b: ${post('link.yaml')}\n`,
    'pet.yaml': 'example: inside',
  });
  // The target lies outside the project and the link to it inside, so the path of link.yaml alone
  // doesn't tell that it leads out.
  await writeFile(join(application.folder, 'outside.yaml'), 'example: stolen');
  await symlink(join(application.folder, 'outside.yaml'), path('link.yaml'));

  await press('cut.json');
  await page.getByText('cut.json was not imported. The JSON is broken at line 3.').waitFor();
  const setLocked = (isLocked: boolean) =>
    page.evaluate(`bridge.project.setLocked(${JSON.stringify(application.project)}, ${isLocked})`);
  await setLocked(true);
  await press('api.yaml');
  await page.getByText('The project is locked.').waitFor();
  // Keeps only the paths that exist, so a failure names what was written. It covers both attempts,
  // the broken file and the locked project.
  expect(['API', 'cut', '.pelmor/env-public.yaml'].map(path).filter(existsSync)).toEqual([]);

  await setLocked(false);
  await press('api.yaml');
  await page.getByText('Imported 2 requests into "API"').waitFor();
  // One import has both cases: the example from pet.yaml is taken over, while the link is left out
  // and named in the report, and its request is still imported.
  expect(await read('API/POST a.pelm')).toContain('inside');
  expect(await read('API/POST b.pelm')).not.toContain('stolen');
  expect(await read('API/Import report.md')).toContain("link.yaml wasn't followed");
});
