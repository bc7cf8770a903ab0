import { parseAuthNode } from '@pelmor/sdk';
import { expect, test } from 'vitest';
import { namesOfToken, ownerOf, readTokenAnswer, storedToken, tokenVariables } from './tokens';

const tokenOf = (access_token: string) => ({
  access_token,
  token_type: 'Bearer',
  refresh_token: `${access_token}+`,
  expires_at: null,
});
const bank = tokenVariables('oauth2', 'token_bank', tokenOf('b'));
const both = { ...bank, ...tokenVariables('oauth2', 'token_shop', tokenOf('s')) };

test.each<[string, Record<string, unknown>, string | undefined, string | undefined]>([
  ['one owner', bank, 'b b+', undefined],
  ['two owners', both, 'b b+', 's s+'],
  ['of an earlier version', { oauth2_access_token: 'old', oauth2_refresh_token: 'o' }, 'old o', 'old o'],
  ['captured since', { ...bank, oauth2_access_token: 'captured' }, 'captured b+', 'captured null'],
  ['emptied since', { ...bank, oauth2_access_token: '' }, undefined, undefined],
  ['of several, captured since', { ...both, oauth2_access_token: 'captured' }, 'b b+', 's s+'],
  ['none', { oauth2_token_type: 'Bearer' }, undefined, undefined],
])('%s: who finds which token, and forgets no other', (_, variables, ofBank, ofShop) => {
  const find = (owner: string, from = variables) => {
    const token = storedToken('oauth2', owner, from);
    return token && `${token.access_token} ${token.refresh_token}`;
  };
  expect([find('token_bank'), find('token_shop')]).toEqual([ofBank, ofShop]);
  const forgotten = namesOfToken('oauth2', 'token_bank', variables);
  const left = Object.fromEntries(Object.entries(variables).filter(([name]) => !forgotten.includes(name)));
  expect(find('token_bank', left)).toBeUndefined();
  expect(find('token_shop', left)).toBe('oauth2_token_shop' in variables ? ofShop : undefined);
});

test.each<[string, Record<string, unknown>, Record<string, unknown>, string | undefined]>([
  ['the only login', bank, {}, 'b'],
  ['neither of two', both, {}, undefined],
  ['none that was made without an environment', bank, bank, undefined],
  ['the only one of the environment', both, bank, 's'],
  [
    'it also beside an earlier token of its owner',
    { ...bank, oauth2_token_bank: tokenOf('new') },
    bank,
    'new',
  ],
  ['a captured token', { oauth2_access_token: 'captured' }, {}, 'captured'],
])('a block without a token_url sends %s', async (_, runtimeVariables, global, expected) => {
  const auth = parseAuthNode({ type: 'doc', content: [{ type: 'auth', attrs: { authType: 'oauth2' } }] });
  if (auth?.type !== 'oauth2' || !auth.config) throw new Error('no block');
  const owner = await ownerOf(auth.config, { runtimeVariables }, global);
  expect(storedToken('oauth2', owner, runtimeVariables, global)?.access_token).toBe(expected);
});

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
