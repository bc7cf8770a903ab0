import { expect, test } from 'vitest';
import requestBlocks from '../../../plugin-request-blocks/src/runner';
import restApi from '../../../plugin-rest-api/src/runner';
import { pelm, runSection } from '../../../testing/runSection';
import graphql from '.';

const query = (body: string, attrs = '') => `
type: gqlquery
content:
  - {type: gqlurl, content: "http://a.test/graphql"}
  - {type: gqlbody, attrs: {body: ${JSON.stringify(body)}${attrs}}}
`;
const variables = (body: string) => `type: gqlvariables\nattrs: {body: ${JSON.stringify(body)}}`;

async function build(...blocks: string[]) {
  const { sent } = await runSection([requestBlocks, restApi, graphql], pelm(...blocks));
  return sent[0];
}

test('a query goes out as JSON whose variables keep their text', async () => {
  const text = 'query One($id: ID!) {\n  user(id: $id) { name(as: "x") }\n}';
  expect(await build(query(text), variables('{"id": 12345678901234567890, "n": {{N}}}'))).toMatchObject({
    method: 'POST',
    url: 'http://a.test/graphql',
    protocolType: 'graphql',
    operationType: 'query',
    contentType: 'application/json',
    body: `{"query":${JSON.stringify(text)},"variables":{"id": 12345678901234567890, "n": {{N}}}}`,
  });
  expect((await build(query('{ a }')))?.body).toBe('{"query":"{ a }"}');
});

test.each([
  ['# subscription\nquery { a }', '', 'query'],
  ['fragment F on T { a }\nmutation M { b { ...F } }', '', 'mutation'],
  ['subscription { subscription }', ', operationType: query', 'subscription'],
  ['{ account { id } subscription { plan } }', '', 'query'],
  ['{ a(b: "} subscription", c: """\n} mutation""") }', '', 'query'],
  ['fragment subscription on T { a(b: "#") } mutation { b }', '', 'mutation'],
  ['{ query }', ', operationType: mutation', 'mutation'],
])('%s (%s) is a %s', async (body, attrs, operationType) => {
  expect(await build(query(body, attrs))).toMatchObject({ operationType });
});

test('the flat form of earlier documents is read', async () => {
  const block = 'type: gqlquery\nattrs: {body: "{ a }", endpoint: "http://b.test/"}';
  expect(await build(block)).toMatchObject({ url: 'http://b.test/', body: '{"query":"{ a }"}' });
});

test('variables that are no JSON stop the request', async () => {
  await expect(build(query('{ a }'), variables('{id: 1}'))).rejects.toThrow('not valid JSON');
});
