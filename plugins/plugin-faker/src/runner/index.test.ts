/*
 * Runs sections through the REST and faker plugins together, then checks the request that was
 * sent, or that none was.
 */
import { expect, test } from 'vitest';
import restApi from '../../../plugin-rest-api/src/runner';
import { pelm, runSection } from '../../../testing/runSection';
import faker from '.';

/**
 * `user` leads to `id`, and `id` to a reference: `{{user}}` becomes `users/` and a UUID only if
 * variables are filled before the made-up values.
 */
const send = (url: string, body = '{}') =>
  runSection(
    [restApi, faker],
    pelm(
      `type: request\ncontent: [{type: url, content: ${JSON.stringify(url)}}]`,
      `type: json_body\nattrs: {body: ${JSON.stringify(body)}}`,
    ),
    { __cliEnv: { id: '{{$faker.string.uuid}}', user: 'users/{{id}}' } },
  );

test('each reference gets a value of its own, which fits into the JSON around it', async () => {
  const id = '{{ $faker.string.uuid }}';
  const { sent } = await send(
    `http://a.test/${id}/{{user}}?{{x}}`,
    '{"text": "{{$faker.lorem.paragraphs}}", "at": "{{$faker.date.past}}", "n": {{$faker.number.int}}}',
  );
  // The first id comes from the reference in the URL, the second through the variables. `{{x}}`
  // has no value and must stay as it was written.
  const [, first, second] =
    /^http:\/\/a\.test\/([0-9a-f-]{36})\/users\/([0-9a-f-]{36})\?\{\{x\}\}$/.exec(sent[0]?.url ?? '') ?? [];
  expect(first).toBeDefined();
  expect(first).not.toBe(second);
  // Parsing proves the escaping: the paragraphs hold line breaks, which JSON refuses inside a
  // string unless they are escaped.
  const body = JSON.parse(String(sent[0]?.body));
  expect(body).toEqual({
    text: expect.stringContaining('\n'),
    at: expect.any(String),
    n: expect.any(Number),
  });
  expect(Date.parse(body.at)).toBeLessThan(Date.now());
});

// A misspelt name, a way to a constructor, a group without a generator, and a generator that needs
// an argument.
test.each(['person.firstNme', 'constructor.constructor', 'person', 'helpers.fake'])(
  '{{$faker.%s}} stops the request',
  async (name) => {
    const { sent, response } = await send(`http://a.test/{{$faker.${name}}}`);
    expect(sent).toEqual([]);
    expect(response.error).toBeTruthy();
  },
);
