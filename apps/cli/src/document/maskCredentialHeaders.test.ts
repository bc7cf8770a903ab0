import { expect, test } from 'vitest';
import { maskCredentialHeaders } from './maskCredentialHeaders';

test('a long answer within an error is masked in no time', () => {
  const answers = ['a', '?', 'http://[?', 'key=', 'eyJ-'].map((text) => `${text.repeat(200_000)} `);
  const error = `Assertion failed: ${answers.join('')}1https://ann:sesame@a.test/?api-key=s3`;
  const start = process.cpuUsage();
  const masked = maskCredentialHeaders({ protocol: 'rest', url: '', success: false, durationMs: 1, error });
  expect(masked.error?.slice(-50)).toContain('1https://ann:••••••@a.test/?api-key=••••••');
  // The processor's time: the clock's depends on what else the machine does.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(3000);
});

test.each([
  ['an echoed token', 'you sent t0ken-value', 'you sent ••••••'],
  ['an echoed cookie', { seen: ['c00kie-value'] }, '{"seen":["••••••"]}'],
  ['a secret that is a number', 123456, '••••••'],
  [
    'a login that a plugin has made',
    'Basic authentication: Basic dXNlcjpwYXNz, not Bearer resource="a1"',
    'Basic authentication: Basic ••••••, not Bearer resource="a1"',
  ],
  ['a field of the body', '{"id": "7", "token": "fr3sh"}', '{"id": "7", "token": "••••••"}'],
  [
    'a list of headers',
    [{ key: 'Set-Cookie', value: 'sid=s3cret' }],
    '[{"key":"Set-Cookie","value":"••••••"}]',
  ],
  ['an address', 'http://a.test/?api_key=k', 'http://a.test/?api_key=••••••'],
  ['a token at the cut', `${'a'.repeat(296)}t0ken-value!`, `${'a'.repeat(296)}••••… (308 characters)`],
  ['a plain value', { id: 7 }, { id: 7 }],
])('what an assertion got: %s', (_, actual, shown) => {
  const { reportEntries, error, statusText, responseHeaders } = maskCredentialHeaders({
    ...{ protocol: 'rest', url: '', success: false, durationMs: 1, error: 'no t0ken-value' },
    status: 401,
    statusText: 'No t0ken-value',
    requestBody: 'user=admin&password=pa55-word',
    responseHeaders: { Link: '<http://a.test/pa55-word?page=2>; rel="admin"' },
    // From a file.
    secrets: ['123456\n'],
    requestHeaders: { Authorization: 'Bearer t0ken-value', Cookie: 'a=1; sid=c00kie-value' },
    reportEntries: [
      {
        ...{ type: 'assertion', passed: false, actual },
        name: 'refuses "password": "sh0rt"',
        message: 'refuses "password": "sh0rt": got "password": "sh0rt"',
      },
    ],
  });
  expect(reportEntries?.[0]?.message).toBe('refuses "password": "sh0rt": got "password": "••••••"');
  expect([reportEntries?.[0]?.actual, error, statusText]).toEqual([shown, 'no ••••••', 'No ••••••']);
  expect(responseHeaders).toEqual({ Link: '<http://a.test/••••••?page=2>; rel="admin"' });
});
