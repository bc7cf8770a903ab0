import { expect, test } from 'vitest';
import { isCredentialHeader } from './credentialHeaders';

test('credentials are told from other headers by name, in any case', () => {
  const credentials =
    'Authorization,cookie,Set-Cookie,Proxy-Authorization,X-API-Key,apikey,X-Auth,X-Auth-Token'.split(',');
  const others = 'Accept,Content-Type,Idempotency-Key,X-Request-Id,Keep-Alive,WWW-Authenticate'.split(',');
  expect(credentials.filter((name) => !isCredentialHeader(name))).toEqual([]);
  expect(others.filter(isCredentialHeader)).toEqual([]);
});
