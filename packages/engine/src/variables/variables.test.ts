/*
 * Follows variables from a template to its filled text: what stays open is then reported by the
 * checks, or asked of the providers. The shared `sources` are only read, so the cases don't affect
 * each other. Where a filled text is compared whole or parsed after an outside value went in, it
 * passes through `readLiteral` first, since it may hold marks.
 */
import { expect, test } from 'vitest';
import { readLiteral } from './literalText';
import { referenceNames, replaceReferences, replaceTemplateVariables } from './replaceReferences';
import { checkUnresolvedVariables, resolveRequestRow } from './unresolvedVariables';
import { VariableProviders } from './VariableProviders';

/**
 * `users` nests through `api` down to an unknown name, `a` and `b` lead back to each other, and
 * `answer` looks like a reference but comes from outside, so it has to stay as it is.
 */
const sources = {
  environment: {
    host: 'a.test',
    empty: '',
    nothing: null,
    api: 'https://{{ host }}/{{missing}}',
    users: '{{api}}/{{process.answer}}',
    a: '{{b}}',
    b: '[{{a}}]',
    'vault.own': 'mine',
  },
  runtimeVariables: {
    token: 'abc',
    user: { id: 7, name: 'Ada' },
    'dotted.name': 'whole',
    text: '{"items":[{"id":"x"}]}',
    answer: '{{host}}',
  },
  providerValues: new Map([['vault.api.key', 'fetched']]),
};

// Filling `{{a}}` opens `{{b}}`, whose value `[{{a}}]` names `a` while that is still being filled,
// so the inner reference stays and the result is `[{{a}}]`. Plain objects inherit `constructor`,
// which must not count as a variable.
test.each([
  ['{{ host }}/{{empty}}.', 'a.test/.'],
  ['{{{host}}}', '{a.test}'],
  ['{{nothing}}', '{{nothing}}'],
  ['{{missing}} {{ missing }}', '{{missing}} {{ missing }}'],
  ['{{users}}', 'https://a.test/{{missing}}/{{host}}'],
  ['{{a}} {{b}}', '[{{a}}] [{{b}}]'],
  ['{{constructor}}{{process.constructor}}', '{{constructor}}{{process.constructor}}'],
  ['{{process.token}} {{process.user}}', 'abc {"id":7,"name":"Ada"}'],
  ['{{process.user.name}} {{process.dotted.name}} {{process.text.items[0].id}}', 'Ada whole x'],
  ['{{process.answer}} {{process.missing}}', '{{host}} {{process.missing}}'],
  ['{{vault.api.key}} {{vault.own}}', 'fetched mine'],
  ['{{$faker.person.firstName}} {{$res.body}}', '{{$faker.person.firstName}} {{$res.body}}'],
])('%s becomes %s', (text, expected) => {
  expect(readLiteral(replaceReferences(text, sources))).toBe(expected);
});

test('in JSON, a value between quotes stays within them, and one outside is JSON itself', () => {
  // Unescaped, this would close the string and add a field `admin`.
  const answer = 'x","admin":true,"y":"z\n\\';
  const environment = { said: 'She said "{{process.answer}}" {{vault.key}}', list: '["a"]' };
  // The escaped quote in the first key and the escaped backslash before a closing quote would both
  // upset a plain count of quotes. `list` goes in once as an array and once as text within a key.
  const template = String.raw`{"\"{{x}}": "\\", "a": {{list}}, "b{{list}}": "é\u00e9{{said}}", "c": {{process.n}}}`;
  const filled = replaceReferences(template, { environment, runtimeVariables: { answer, n: 1 } }, true);
  // The second pass has to find its place in a text that already holds the escapes written by the
  // first.
  const complete = replaceReferences(filled, { providerValues: new Map([['vault.key', '"']]) }, true);
  expect(complete).toContain(String.raw`"é\u00e9She`);
  expect(JSON.parse(readLiteral(complete))).toEqual({
    '"{{x}}': '\\',
    a: ['a'],
    'b["a"]': `ééShe said "${answer}" "`,
    c: 1,
  });
});

test('variables that repeat each other without end are given up', () => {
  // Each value names the next one twice, so 40 levels would ask for 2^40 copies of the last; the
  // limit on nested fills ends this early.
  const names = Array.from({ length: 40 }, (_, index) => [`v${index}`, `{{v${index + 1}}}{{v${index + 1}}}`]);
  const filled = replaceReferences('{{v0}}', { environment: Object.fromEntries(names) });
  expect(filled).toContain('{{v');
});

test('a long row of braces takes no time', () => {
  const braces = '{'.repeat(200_000);
  const start = performance.now();
  // A name can't contain a brace, so each start within the row fails at once instead of searching
  // on.
  expect(replaceReferences(`${braces}} {{host}}`, sources)).toBe(`${braces}} a.test`);
  expect(referenceNames(braces)).toEqual([]);
  expect(performance.now() - start).toBeLessThan(2000);
});

test('plain templates keep what they do not know', () => {
  // An empty string is a value and fills its place; null and a missing entry are not.
  expect(replaceTemplateVariables('{{ port }}{{a}}{{b}}{{c}}', { port: 8080, a: '', b: null })).toBe(
    '8080{{b}}{{c}}',
  );
});

test('unresolved names are told by kind, each once and sorted, without those of plugins', () => {
  const check = checkUnresolvedVariables([
    '{{b}} {{a}} {{ b }} {{ }}',
    '{{process.t}} {{$faker.x.y}} {{$req.url}} {{$res}}',
  ]);
  expect(check).toMatchObject({ ok: false, unresolved: ['a', 'b', 'process.t'] });
  // `message` exists only where `ok` is false, hence the test before it is read.
  expect(check.ok || check.message.split('\n')).toEqual([
    'Cannot send request: unresolved environment variable(s): `a`, `b`. Add them to your active environment or fix the spelling.',
    'Cannot send request: unresolved runtime variable(s): `process.t`. Capture them in a prior request, set them in .pelmor/.process.env.json, or fix the spelling.',
  ]);
});

test('a row that can be left out is, and any other stops the request', async () => {
  const same = (text: string) => text;
  // `same` fills nothing, so `{{x}}` is still open when the row is checked.
  const row = { key: 'k', value: '{{x}}' };
  expect(await resolveRequestRow({ ...row, enabled: false }, same)).toBeNull();
  expect(await resolveRequestRow({ ...row, omitIfUnresolved: true }, same)).toBeNull();
  await expect(resolveRequestRow(row, same)).rejects.toMatchObject({ unresolved: ['x'] });
});

test('providers are asked only for what the environment lacks, and one failure costs only its own', async () => {
  const logged: string[] = [];
  const providers = new VariableProviders((level, message) => logged.push(`${level} ${message}`));
  const context = { projectPath: '/p', activeEnv: null, env: { 'vault.known': '1' } };
  const older = providers.register('a', 'vault', () => 'old');
  providers.register('a', 'vault', (key) => {
    if (key === 'bad') throw new Error('sealed');
    return key === 'none' ? undefined : `<${key}>`;
  });
  // Undoing the older registration must leave the newer one for the same namespace in place, or
  // the lookup below would find nothing.
  older();
  const text = '{{vault.api.key}} {{vault.known}} {{vault.bad}} {{vault.none}} {{vault.}} {{other.x}}';
  expect([...(await providers.resolve(text, context))]).toEqual([['vault.api.key', '<api.key>']]);
  expect(logged.at(-1)).toBe('warning [VariableProviders] a failed to resolve {{vault.bad}}');

  for (const [namespace, message] of [
    ['1a', 'Invalid'],
    ['process', 'reserved'],
    ['vault', 'already registered by "a"'],
  ] as const)
    expect(() => providers.register('b', namespace, () => 1)).toThrow(message);
  providers.unregisterExtension('a');
  expect((await providers.resolve(text, context)).size).toBe(0);
});
