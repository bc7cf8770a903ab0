import { expect, test } from 'vitest';
import { readTokenAnswer } from './tokens';

test.each([
  [
    '{"access_token":"a","expires_in":"60"}',
    { token_type: 'Bearer', refresh_token: null, expires_at: 61_000 },
  ],
  [
    'access_token=a&token_type=mac&refresh_token=r%2B\n',
    { token_type: 'mac', refresh_token: 'r+', expires_at: null },
  ],
])('%s is a token', (body, rest) => {
  expect(readTokenAnswer(200, body, 1000)).toEqual({ access_token: 'a', ...rest });
});

test.each([
  [200, 'error=bad_code&error_description=Too+old', 'bad_code: Too old'],
  [401, '{"error":"invalid_client","access_token":"a"}', 'invalid_client'],
  [502, '<html>Bad gateway</html>', 'status 502 and no token'],
])('%i %s is a failure', (status, body, reason) => {
  expect(() => readTokenAnswer(status, body, 0)).toThrow(reason);
});
