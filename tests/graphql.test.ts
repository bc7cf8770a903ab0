import { createRequire } from 'node:module';
import { createHandler } from 'graphql-http';
import { expect, onTestFinished, test } from 'vitest';
import { recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';
import { block, table } from './requestDocuments';

// The copy that the server's library gets; the test runner's own import is another.
const graphql: typeof import('graphql') = createRequire(import.meta.url)('graphql');
const { buildSchema, NoSchemaIntrospectionCustomRule } = graphql;

const sdl = 'type Query { greeting: String, broken: String } type Mutation { rename(name: String!): String }';

/** Behind a bearer token; "/closed" has no introspection. */
function startServer() {
  const rootValue = {
    greeting: 'hello',
    broken: () => Promise.reject(new Error('out of order')),
    rename: ({ name }: { name: string }) => `now ${name}`,
  };
  return recordingServer(async ({ method, target, headers, body }, response) => {
    const sent = Object.fromEntries(headers.map(([name, value]) => [name.toLowerCase(), value]));
    if (sent.authorization !== 'Bearer t0ken') return void response.writeHead(401).end();
    const validationRules = target === '/closed' ? [NoSchemaIntrospectionCustomRule] : [];
    const handle = createHandler({ schema: buildSchema(sdl), rootValue, validationRules });
    const request = { method, url: target, headers: sent, body: String(body), raw: null, context: null };
    const [text, init] = await handle(request);
    response.writeHead(init.status, init.headers).end(text);
  });
}

const query = (url: string, attrs: object) =>
  block('gqlquery', {}, [
    { type: 'gqlurl', content: url },
    { type: 'gqlbody', attrs },
  ]);

test('a schema is loaded when asked for, completes and marks queries, and never stops a send', async () => {
  const server = await startServer();
  const auth = table('auth', { token: '{{token}}' }, { authType: 'bearer' });
  const capture = table('runtime-variables', { seen: '{{$res.status}}' });
  const variables = JSON.stringify({ base: `http://${server.host}`, token: 't0ken', name: 'Ada "A"' });
  const application = await Application.start({
    files: {
      '.pelmor/env-public.yaml': `dev: { variables: ${variables} }`,
      'new.pelm': `${auth}${capture}Start`,
      'closed.pelm': auth + query('{{base}}/closed', { body: '{ a: broken b: broken }', schemaUrl: 'x' }),
      'file.pelm': query('{{base}}', { body: '{ nothing }', schemaFilePath: 'api.graphql' }),
      'api.graphql': sdl,
    },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  await page.evaluate("bridge.env.setActive('dev')");

  const document = await DocumentDriver.open(application, 'new.pelm');
  await document.text.getByText('Start').click();
  await document.press('End', 'Enter');
  await document.type('/graphql\n{{base}}/graphql');
  await page.getByRole('button', { name: 'Load: Schema' }).click();
  await page.getByRole('menuitemradio', { name: 'From the server' }).click();
  await document.text.getByText('4 types').waitFor();
  expect(await page.getByText('200 OK').count()).toBe(0);
  expect(await page.evaluate('bridge.variables.read()')).toEqual({});

  await document.text.locator('[data-type=gqlurl]').click();
  await document.press('Enter');
  await document.text.getByRole('textbox', { name: 'GraphQL Query' }).waitFor();
  await document.type('mutation($name: String!) { ren');
  await page.getByRole('option', { name: /^rename/ }).waitFor();
  await page.getByRole('option', { name: /^rename/ }).click();
  await document.type('(name: $name)');
  await document.press('ArrowDown');
  await document.type('/gql-variables\n"name": "{{name}}"');
  await document.press('Control+Enter');
  await page.getByText(String.raw`"now Ada \"A\""`).waitFor();
  await document.text.getByText('mutation', { exact: true }).first().waitFor();
  const saved = await document.save();
  expect(saved).toMatch(/schemaUrl: .\{\{base\}\}\/graphql/);
  expect(saved).not.toContain('greeting');

  const closed = await DocumentDriver.open(application, 'closed.pelm');
  await closed.text.getByText('Not loaded').waitFor();
  expect(server.requests).toHaveLength(2);
  await closed.text.getByRole('button', { name: 'Reload' }).click();
  await closed.text.getByText('This server has introspection switched off.').waitFor();
  await closed.text.getByRole('button', { name: 'Run' }).click();
  await page.getByText('2 errors').waitFor();

  const file = await DocumentDriver.open(application, 'file.pelm');
  await file.text.locator('.cm-lintRange-error').hover();
  await page.getByText('Cannot query field "nothing" on type "Query".').waitFor();
});
