import { expect, test } from 'vitest';
import { isCredentialHeader, isSecretName, isSecretValue } from './credentialHeaders';

test('credentials are told from other headers by name, in any case', () => {
  const credentials =
    'Authorization,cookie,Set-Cookie,Proxy-Authorization,X-API-Key,apikey,X-Auth,X-Auth-Token,OK-ACCESS-PASSPHRASE'.split(
      ',',
    );
  const others =
    'Accept,Content-Type,Idempotency-Key,X-Request-Id,Keep-Alive,WWW-Authenticate,Access-Control-Allow-Credentials'.split(
      ',',
    );
  expect(credentials.filter((name) => !isCredentialHeader(name))).toEqual([]);
  expect(others.filter(isCredentialHeader)).toEqual([]);
});

test.each([
  [
    true,
    ['DB_PASS', 'pwd', 'API_KEY_PROD', 'apiKeyProd', 'DBPass2', 'process.token', 'TOKEN_SECRET', 'LOGIN_PW'],
  ],
  [
    false,
    [
      'passenger',
      'KEYWORD',
      'bypass_cache',
      'host',
      'public_key',
      'sshPublicKey',
      'TOKEN_URL',
      'token_type',
      'sessionTimeout',
      'PW_TEST_HEADED',
      'passphraseLength',
    ],
  ],
])('a secret name: %s for %j', (expected, names) => {
  expect(names.filter((name) => isSecretName(name) !== expected)).toEqual([]);
});

test.each<[boolean, string, (string | number)[]]>([
  [true, 'token', ['abc', '5', 'my string 1', 'a$b', '$ecret1', 12]],
  [false, 'token', ['', '{{t}}', '$HF_TOKEN', '%API_KEY%', '<token>', 'example string', 'YOUR_API_KEY']],
  [false, 'max_tokens', [1024]],
])('a secret value: %s, %s is one of %j', (expected, name, values) => {
  expect(values.filter((value) => isSecretValue(name, value) !== expected)).toEqual([]);
});
