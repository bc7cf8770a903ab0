import { expect, test } from 'vitest';
import { maskerOf } from './maskerOf';
import { secretsIn } from './secretFields';

const { message, body, url } = maskerOf();

test.each([
  '{"errors": {"password": "is too short", "token": ["can\'t be blank"]}}',
  "{ password: 'Password is too short (minimum is 8 characters)' }",
  "{ field: 'password', code: 'TOO_SHORT', password: 'TOO_SHORT' }",
  '{"password": ["too_short", "password.min", "auth/weak-password", "isNotEmpty"], "newPassword": "string.min"}',
  '{"password": "required", "token": "expired", "session": "active", "密码": "太短", "secret": "太短"}',
  '{"password": null, "has_password": true, "token": "", "secret": false, "passwordChanged": "2026-01-02"}',
  '{"tokens": 42, "max_tokens": 4096, "total_tokens": 150000, "expires_in": 86400}',
  '{"next_page_token": "CAUQAA17", "nextPageToken": "CAUQAA17", "continuationToken": "17"}',
  '{"token_type": "Bearer", "token_endpoint": "https://id.a.test/token", "author": "Ada", "authorized": "yes"}',
  '[{"key": "email", "value": "ada@a.test"}, {"key": "PROJ-17"}, {"sort_key": "created_at", "monkey": "Abu"}]',
  "+   id: 7,\n+   name: 'ada'\n-   name: 'bob'",
  "{'id': 7, 'user': {'name': 'ada'}} != {'id': 8}",
  'The user "admin" has no password: ask an administrator',
  'Minimum length of the password: 1024 letters',
  'Expected body.token to be a string, not undefined',
  'Basic authentication is required: WWW-Authenticate: Basic realm="api"',
  'connect ECONNREFUSED localhost:3000 (http://localhost:3000/admin/users?page=2&sort=email&pageToken=a1)',
  '<h1>Session expired</h1><a href="/login">Log in</a> <label>Password</label>',
  '<https://a.test/items?page=2&per_page=50>; rel="next", <https://a.test/items?page=9>; rel="last"',
  'query ($id: ID) { user(id: $id, sort: "name") { password { updatedAt } } }',
  'key "id" is missing; keys: a, b',
  '{"Key": "photos/2024/january/cat.jpg", "key": "new-checkout-flow-2024", "sort_key": "IMG_20240101T120000.jpg"}',
  '{"session": "Room-7 Keynote", "secretary": "Jane-2", "tokenSymbol": "BTC-2"}',
  '{"Key": "uploads/cat-17.jpg", "sortKey": "9b1deb4d-3b7d-4bad-9bdd-2b0d7b3dcb6d", "key": "customerID"}',
  '{"key": "enableNewCheckoutFlowForUsers", "key": "onboarding.step2Title", "cacheKey": "users:42:profileV2Data"}',
  '{"key": "iPhone14Pro", "key": "SKU12345-XL", "key": "getUserById2", "partitionKey": "tenant42users"}',
  '{"key": "Uint8ArrayConstructor", "key": "odoo14-addon-es-mod190", "session": "2024-Q1"}',
  '{"tokenAddress": "0xdAC17F958D2ee523a2206206994597C13D831ec7", "auth": "OAuth2ClientCredentials"}',
  "{ pass_rate: '97%', boardingPass: 'A17', passwordStrength: 'weak', tokenizer: 'cl100k_base', auth: 'basic' }",
  "{ secretVersion: 'v3', cookieConsent: 'accepted', credentialId: 'c17', app_key: 'billing', stop_token: 'end' }",
  '{"pass_rate": 1234, "max_token": 4096, "tokenId": "12345678901", "sessionId": "SES1234567", "session_id": 1735579185}',
  `Unexpected token: "}" in line 3, Unexpected token '<', "<!DOCTYPE "... is not valid JSON`,
  "TypeError: Cannot read properties of undefined (reading 'token')",
  'Error: getaddrinfo ENOTFOUND api.a.test',
  '{"status": 401, "error": "invalid_grant", "error_description": "Bad credentials for user admin"}',
  `{"token_${'1'.repeat(80)}_x": "abc"}`,
  '{"password_changed_at": "2026-01-02T10:00:00Z", "cursor": "eyJpZCI6MTJ9", "max_tokens": 16384}',
  'M\\u0061ria %41 &#77;',
  'mutation ($password: String!) { login(password: $password) { id } }',
])('an ordinary message stays as it is: %s', (text) => {
  expect(message(text)).toBe(text);
});

test.each([
  ['{"id": "7", "token": "s3cr\\"t\\\\", "x": "1"}', '{"id": "7", "token": "••••••", "x": "1"}'],
  ["+   access_token: 'fr3sh',\n+   id: 7", "+   access_token: '••••••',\n+   id: 7"],
  ["{'id': 7, 'token': 'fr3sh', 'b': b'x'}", "{'id': 7, 'token': '••••••', 'b': b'x'}"],
  ['User(name="ada", password="s3cr=1 2")', 'User(name="ada", password="••••••")'],
  [
    '{"log": "{\\"token\\": \\"s3cr\\\\\\"t\\", \\"id\\": 7}"}',
    '{"log": "{\\"token\\": \\"••••••\\", \\"id\\": 7}"}',
  ],
  ['header: Set-Cookie: sid=s3cret; Path=/', 'header: Set-Cookie: ••••••; Path=/'],
  ['<a:Password type="x">s3cret</a:Password><b>1</b>', '<a:Password type="x">••••••</a:Password><b>1</b>'],
  [
    '{"password": 123456789012, "authorization": "Bearer s3cret"}',
    '{"password": ••••••, "authorization": "••••••"}',
  ],
  ['{"key": "AIzaSyB17-xQ9vvR", "api_key": "s3cret"}', '{"key": "••••••", "api_key": "••••••"}'],
  [
    "{ dbPass: 's3cret', password2: 's3cret', passwordConfirmation: 's3cret', apiKeyProd: 'AIzaSyB17-xQ9vvRkk38' }",
    "{ dbPass: '••••••', password2: '••••••', passwordConfirmation: '••••••', apiKeyProd: '••••••' }",
  ],
  ['{"password": "Welcome1", "otp_token": "839201"}', '{"password": "••••••", "otp_token": "••••••"}'],
  [
    '{"tokens": {"access": {"for": ["a"], "value": "x8kQ2mL"}, "expires_in": 86400}, "id": "x8kQ2mN"}',
    '{"tokens": {"access": {"for": ["a"], "value": "••••••"}, "expires_in": 86400}, "id": "x8kQ2mN"}',
  ],
  ["{ 'set-cookie': [ 'a=x8kQ2mL', 'b=x8kQ2mN' ] }", "{ 'set-cookie': [ '••••••', '••••••' ] }"],
  ["{\n  key: 'Set-Cookie',\n  value: 'a=x8kQ2mL'\n}", "{\n  key: 'Set-Cookie',\n  value: '••••••'\n}"],
  ['{"access": "eyJhbGci.eyJzdWIi.c2lnbmF0"}', '{"access": "••••••"}'],
  ['{"auth": "Token 16C7e42F292c6912E7710c83"}', '{"auth": "••••••"}'],
  [
    "{ TOKEN_PROD: 's3cret', jwt: 's3cret', session: '1111222233334a44' }",
    "{ TOKEN_PROD: '••••••', jwt: '••••••', session: '••••••' }",
  ],
  ['{"token": "s3cre', '{"token": "••••••'],
  ['got "Basic YWRhOlp4ODFrUS0="', 'got "Basic ••••••"'],
  ['{"token": "x8kQ2mL9"} failed for x8kQ2mL9', '{"token": "••••••"} failed for ••••••'],
  ['<http://a.test/?token=a1>; rel="next"', '<http://a.test/?token=••••••>; rel="next"'],
])('a message tells no secret: %s', (text, masked) => {
  expect(message(text)).toBe(masked);
});

test.each([
  ['{"email": "ada@a.test", "password": "is too short"}', '{"email": "ada@a.test", "password": "••••••"}'],
  ['{"password": "{{PASSWORD}}", "token": null}', '{"password": "{{PASSWORD}}", "token": null}'],
  ['user=ada&password=a&b c&scope=read write&code=DE', 'user=ada&password=••••••&scope=read write&code=DE'],
  ['note: a: b\npassword: first\nsecond\nid: 7', 'note: a: b\npassword: ••••••\nid: 7'],
  ['{"auth": "Basic dXNlcjpwYXNz", "SecretString": "a"}', '{"auth": "••••••", "SecretString": "••••••"}'],
  ['{ login(password: "a1") { id } }', '{ login(password: "••••••") { id } }'],
  ['{"url": "postgres://ada:x8@a.test"}', '{"url": "postgres://ada:••••••@a.test"}'],
  ['Dear Ada, your password is new', 'Dear Ada, your password is new'],
])('the body %s is shown as %s', (text, masked) => {
  expect(body(text)).toBe(masked);
});

test.each([
  [
    {
      token: 'eyJhbGciOiJIUzI1NiJ9.x17',
      session: '9b1deb4d-3b7d-4bad-9bdd-2b0d7b3dcb6d',
      password: 's3cret',
    },
    3,
  ],
  [{ key: 'new-checkout-flow-2024', tokens: 40000, token: 'en-US', session: '2026-12-30T15:39:45.499Z' }, 0],
  [{ sessionId: 'mq2pzrtkwvbnx', session: 'A1B2C3D4E5F6G7', key: 'kq3mzpdgh7wnxlrtbvc4yfaj' }, 3],
  [{ password: 'kQWjxHrbTLmZ', pass: 'admin', pwd: 'Password', newPassword: 'TooShort' }, 1],
  [{ key: 'sk_live_4eC39HqLyjWDarjtT1zdp7dc', session: 'r2t5uvjq435r4q7ib3vtdjq120' }, 2],
  [{ key: '9b1deb4d-3b7d-4bad-9bdd-2b0d7b3dcb6d', accountKey: 'Eby8vdM02x/NOcqFlqUwJPLlm==' }, 2],
  [{ token: 'AKIAIOSFODNN7EXAMPLE', api_key: 'xoxb-1765367248-pdFA0YvfGXgj', secret: '176536724817' }, 3],
])('of %j, %i values are looked for in other texts', (fields, count) => {
  expect(secretsIn(JSON.stringify(fields))).toHaveLength(count);
});

test.each(['QUJD', 'A_A_'])('a file of many %s is sent beside a password', (part) => {
  const file = part.repeat(3e6);
  const sent = JSON.stringify({ password: 's3cret', content: file, key: file });
  expect(secretsIn(sent, true)).toEqual(['s3cret']);
  expect(message(sent)).toContain('{"password":"••••••","content":"');
});

test('what a message has cut short is found by its beginning', () => {
  const token = 'tk9X.freshToken/77+Zq4LmN8pRs2';
  const masker = maskerOf([], [token]);
  expect(masker.text(`{'id'[70 chars]n': '${token.slice(0, 25)}[9 chars]' in /${token}/a`)).toBe(
    "{'id'[70 chars]n': '••••••[9 chars]' in /••••••/a",
  );
  expect(url(`http://a.test/?a=${token}`)).toContain(token);

  const long = 'winter "7x8Q" '.repeat(1000);
  const { text } = maskerOf([], [long]);
  expect([text(`${long.slice(0, 9999)}... 4001 more`), text(JSON.stringify(long).slice(0, 9990))]).toEqual([
    '••••••... 4001 more',
    '"••••••',
  ]);
});

test.each([
  ['S3cure "pass"!42', 'S3cure%20%22pass%22!42 S3cure+%22pass%22%2142 S3cure &quot;pass&quot;!42'],
  ['S3cure "pass"!42', `S3cure '\n-  '"pass"!42 S3cure "\n "\\"pass\\"!42 S3cure '\n+  '"pass"!42`],
  ['S3cure "pass"!42', 'S3cure \\"pass\\"!42 S3cure \\\\\\"pass\\\\\\"!42 S3cure \\u0022pass\\u0022!42'],
  ['Müller"42"', 'M\\xfcller\\x2242\\x22 M\\xFCller\\"42\\" M\\\\xfcller\\\\x2242\\\\x22'],
  ['Müller"42"', 'M\\xc3\\xbcller"42" M\\xc3\\xbcller\\"42\\" M\\\\xc3\\\\xbcller\\"42\\"'],
  ['Müller"42"', 'M\\303\\274ller\\04242\\042 M%FCller%2242%22 Mu\u0308ller"42"'],
  ['Müller"42"', 'M=C3=BCller\\"42\\" M=C3=BCller\\\\\\"42\\\\\\" M=C3=BCl=\\r\\nler\\"42\\"'],
  ['Müller"42"', 'M=C3=BCller=2242" M=FCl=\nler"42" &#77;&#252;&#108;&#108;er&#34;&#52;2&#34;'],
  ['Müller"42"', '\\u004d\\u00fcller\\"\\u0034\\u0032\\" M\\u{fc}ller"42" M%u00fcller%2242%22'],
  ['Müller&Söhne', 'M\\u00fcller&S\\u00f6hne M\\u00FCller\\u0026S\\u00F6hne M%c3%bcller%26S%c3%b6hne'],
  ['C:\\keys "new"', 'C:%5Ckeys+%22new%22 C:\\\\keys \\&#34;new\\&#34; C%3a%5C%5Ckeys%20%5C%22new%5c%22'],
  ['db://p%40ss/é', 'db:\\/\\/p%40ss\\/\\u00e9 db%3A%2F%2Fp%2540ss%2F%C3%A9 db:&#x2f;/p%40ss/é'],
  ["Öl§für'42", '&Ouml;l&sect;f&uuml;r&#039;42 &Ouml;l&sect;f&uuml;r&apos;42 \\&Ouml;l§f&#xFC;r&apos;42'],
  [`It's "me" 42`, `It''s "me" 42 It's ""me"" 42 It\\'\\'s \\"me\\" 42`],
  ['y\\"(k', 'y\\\\\\"(k y%5C%22(k y\\&quot;(k'],
  ["It's-me😀", 'It&#39;s-me&#128512; It&#039;s-me\\ud83d\\ude00 It&#x27;s-me&#x1F600;'],
  ["It's-me😀", 'It\\u0026#39;s-me😀 It&amp;#39;s-me😀 It%26%2339%3Bs-me%F0%9F%98%80'],
])('the secret %s is found in each form: %s', (secret, forms) => {
  expect(maskerOf([], [secret]).text(forms)).toBe('•••••• •••••• ••••••');
});

test.each(['id:', 'ada:', 'anna:'])('a known secret is hidden in base64 behind "%s"', (before) => {
  const { text } = maskerOf([], ['Müller"42"']);
  expect(text(btoa(`${before}MÃ¼ller"42"`))).toMatch(/^\w{4,7}•{6}\w?=*$/);
});

test.each([
  ['Latin-1', btoa('anna:Müller"42"'), /^\w+•{6}\w*=*$/],
  ['an address', btoa('anna:Müller?>"42"').replaceAll('+', '-').replaceAll('/', '_'), /^\w+•{6}\w*=*$/],
  ['a mail', btoa(`${'-'.repeat(50)}anna:Müller"42"`).replace(/.{76}/, '$&\r\n'), /^\w{74}•{6}\w*=*$/],
  [
    'JSON that is quoted',
    btoa(`${'-'.repeat(50)}anna:Müller"42"`).replace(/.{76}/, '$&\\\\n'),
    /^\w{74}•{6}\w*=*$/,
  ],
  ['JSON', btoa(`${'-'.repeat(52)}anna:Müller"42"`).replace(/.{76}/, '$&\\n'), /^\w{76}(\\n)?•{6}\w*=*$/],
])('a known secret is hidden in base64 for %s', (_, encoded, masked) => {
  expect(maskerOf([], ['Müller"42"', 'Müller?>"42"']).text(encoded)).toMatch(masked);
});

test('a private key hides no certificate in base64', () => {
  const { text } = maskerOf([], ['-----BEGIN PRIVATE KEY-----\nMIIEvQ\n']);
  const certificate = btoa('-----BEGIN CERTIFICATE-----\nMIIDdz');
  expect(text(certificate)).toBe(certificate);
});

test('a known secret is hidden whole, also where its name tells of it or another begins like it', () => {
  const cookie = 'sid=x8kQ2mL; csrf_token=z7kQ2mN';
  const { message, url } = maskerOf([], ['xK9q2', 'xK9q2&winter', 'winter=3', cookie]);
  expect(message(`'z7kQ2mN' == '${cookie}'`)).toBe("'••••••' == '••••••'");
  expect(message('{"auth": {"password": "xK9q2&winter"}}')).toBe('{"auth": {"password": "••••••"}}');
  expect(url('http://a.test/?token=xK9q2&winter=3&id=7')).toBe('http://a.test/?token=••••••&id=7');
});

test('a password that is the name of a field lets no other secret through', () => {
  const { message, body, url, urlsIn } = maskerOf([], ['password']);
  expect(message("{ password: 'x8kQ2mL9' }")).toBe("{ ••••••: '••••••' }");
  expect(body('{"old_password": "a1"}')).toBe('{"old_••••••": "••••••"}');
  expect(url('http://a.test/?password=a1')).toBe('http://a.test/?••••••=••••••');
  expect(urlsIn('GET http://a.test/?password=a1')).toBe('GET http://a.test/?••••••=••••••');
});

test('what a server repeats to delay a run does not', () => {
  const { text } = maskerOf([], [`${'\\'.repeat(40)}x`, 'a&b&c&d']);
  const repeated = `${'\\'.repeat(1e6)} x ${'a&amp;b&amp;'.repeat(1e5)}`;
  expect(text(repeated)).toBe(repeated);
});

test('what differs from a secret by a sign stays, and a key is found by its lines', () => {
  const { text } = maskerOf([], ['admin!', '\\\\server', 'MIIEvQ\nIBADAN\n']);
  const others = 'server admin. "admin" &quot;admin&quot; admin%20 admin\\u0022 admin\\n';
  expect(text(others)).toBe(others);
  expect(text("'MIIEvQ\\n' +\n  'IBADAN\\n'")).toBe("'••••••\\n' +\n  '••••••\\n'");
  expect(text("+ 'admin!'\n- 'none'")).toBe("+ '••••••'\n- 'none'");
});
