import { expect, test } from 'vitest';
import { findAllSecrets, findSecrets } from './findSecrets';

const everywhere = (secret: string) => ({ everywhere: [secret], atReference: [] });
const atReference = { everywhere: [], atReference: ['v'] };
const nowhere = { everywhere: [], atReference: [] };

test.each([
  ['https', nowhere],
  ['localhost', nowhere],
  ['localhost:3000', nowhere],
  ['10.0.0.7:8080', nowhere],
  ['http://localhost:3000/api/v1', nowhere],
  ['https://api.a.test', nowhere],
  ['http://localhost:3000/hook-4711', everywhere('/hook-4711')],
  ['api.a.test/v2/hook-4711', everywhere('/hook-4711')],
  ['api.a.test:8443', atReference],
  ['backend:8080', atReference],
  ['admin', atReference],
  ['Ada Lovelace', atReference],
  ['admin/users', atReference],
  ['50051', atReference],
  ['ada-17', everywhere('ada-17')],
  ['ada@a.test', everywhere('ada@a.test')],
  ['qkwjxhrbtlmznvpsdfgcqkwjxh', everywhere('qkwjxhrbtlmznvpsdfgcqkwjxh')],
  ['qKWjxHRbtlm', everywhere('qKWjxHRbtlm')],
  ['eyJhbGci.eyJzdWIi.c2lnbmF0dXJl', everywhere('eyJhbGci.eyJzdWIi.c2lnbmF0dXJl')],
])('a private "%s" is masked %j', (value, expected) => {
  const variables = { env: { v: value }, runtimeVars: {}, privateNames: ['v'] };
  const { secrets, collect } = findSecrets([{ type: 'url', content: '{{v}}' }], variables);
  expect({ everywhere: secrets, atReference: collect() }).toEqual(expected);
  expect(findAllSecrets(variables)).toEqual(expected.everywhere);
  // Under a name that says so, every word is a secret.
  expect(findAllSecrets({ env: { password: value }, runtimeVars: {} })).toEqual([value]);
});
