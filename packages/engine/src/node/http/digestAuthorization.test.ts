/*
 * Checks the digest answer against fixed hashes: which of several challenges is chosen, how the
 * response is computed with and without a session or qop, and what happens when no challenge can
 * be answered.
 */
import { expect, test } from 'vitest';
import { digestAuthorization } from './digestAuthorization';

// The example of RFC 7616, 3.9.1.
const realm = 'http-auth@example.org';
const nonce = '7ypf/xlj9XXwfDPEoM4URrv/xwf94BcCAzFZH4GiTo0v';
const clientNonce = 'f2/wE4q74E6zIJEtWaHKaf5wv/H5QzzpXusqGemxURZJ';
const md5 = '8ca523f5e9506fed4657c9700eebdbec';
const sha256 = '753927fa0e85d155564e2e272a28d1802ca10daf4496794697cf8db5856cb6c1';

/**
 * The opaque value holds an escaped quote and a comma, so splitting the header at commas would
 * fail here.
 */
const offer = (algorithm: string, qop = 'auth, auth-int') =>
  `Digest realm="${realm}", qop="${qop}", algorithm=${algorithm}, nonce="${nonce}", opaque="a\\"b, c"`;

/**
 * A fixed client nonce makes the hashes repeatable; the default is random.
 */
const answer = (challenges: string, chosen = {}) =>
  digestAuthorization(
    { username: 'Mufasa', password: 'Circle of Life', realm: '', algorithm: '', ...chosen },
    challenges,
    { method: 'GET', url: new URL('http://example.org/dir/index.html') },
    clientNonce,
  );

// With an empty realm and algorithm the known offers fit equally well, so header order decides:
// SHA-1 is unknown and SHA-256 comes next.
test.each([
  [
    'the first that is known',
    `Basic realm="x", ${offer('SHA-1')}, ${offer('SHA-256')}, ${offer('MD5')}`,
    {},
    sha256,
  ],
  ['the chosen algorithm', `${offer('SHA-256')}, ${offer('MD5')}`, { algorithm: 'md5' }, md5],
  ['the chosen realm', `Digest realm=other, nonce=1, ${offer('MD5')}, Bearer realm=x`, { realm }, md5],
  ['a session', offer('MD5-sess'), {}, 'e783283f46242139c486a698fec7211d'],
  [
    'a server without qop',
    `Digest realm="${realm}", nonce="${nonce}"`,
    {},
    '7b2cc3b30e75b4777ea31027084363fd',
  ],
])('%s is answered', (_, challenges, chosen, response) => {
  expect(answer(challenges, chosen)).toContain(`response="${response}"`);
});

test('the answer hands back what the server gave', () => {
  expect(answer(offer('MD5'))).toBe(
    `Digest username="Mufasa", realm="${realm}", nonce="${nonce}", uri="/dir/index.html", cnonce="${clientNonce}", response="${md5}", opaque="a\\"b, c", algorithm=MD5, qop=auth, nc=00000001`,
  );
});

// In the second header "Digest" stands inside a quoted value, so it begins no challenge.
test.each(['', 'Basic realm="Digest nonce=1"'])('%j gets no answer', (challenges) => {
  expect(answer(challenges)).toBeUndefined();
});

test('a challenge that nobody here can answer is told', () => {
  expect(() => answer(`${offer('SHA-512-256')}, ${offer('MD5', 'auth-int')}`)).toThrow(
    'with the algorithm SHA-512-256 or qop="auth-int", which',
  );
});
