import { expect, test } from 'vitest';
import { findAllSecrets, findSecrets } from './findSecrets';

test.each([
  ['localhost:3000', ''],
  ['http://localhost:3000/hook-4711', ''],
  ['api.a.test:8443', ''],
  ['Ada Lovelace', ''],
  ['ada@a.test', ''],
  ['eu-west-1', ''],
  ['2026-01-02', ''],
  ['50051', ''],
  ['x8K2', ''],
  ['https://a8zk3vq7lm2.a.test', ''],
  ['https://hooks.a.test/v2/8Zk3Vq7Lm2X', '/v2/8Zk3Vq7Lm2X'],
  ['qkwjxhrbtlmznvpsdfgcqkwjxh', 'qkwjxhrbtlmznvpsdfgcqkwjxh'],
  ['qKWjxHRbtlm', 'qKWjxHRbtlm'],
  ['eyJhbGci.eyJzdWIi.c2lnbmF0dXJl', 'eyJhbGci.eyJzdWIi.c2lnbmF0dXJl'],
])('of a private "%s", "%s" is masked', (value, expected) => {
  const variables = { env: { v: value }, runtimeVars: {}, privateNames: ['v'] };
  const secrets = expected ? [expected] : [];
  expect(findSecrets([{ type: 'url', content: '{{v}}' }], variables).secrets).toEqual(secrets);
  expect(findAllSecrets(variables)).toEqual(secrets);
  // Under a name that says so, every word is a secret.
  expect(findAllSecrets({ env: { password: value }, runtimeVars: {} })).toEqual(
    value.length > 4 ? [value] : [],
  );
});

test('a long private line is masked, but not each line of a file', () => {
  const count = (v: string) => findAllSecrets({ env: { v }, runtimeVars: {}, privateNames: ['v'] }).length;
  expect([count('x8K2 "q7Lm"'.repeat(1000)), count('{ "id": "x8K2q7Lm" },\n'.repeat(500))]).toEqual([1, 0]);
});
