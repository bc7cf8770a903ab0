/*
 * Answers a server's digest challenge with a header computed from user name, password and request.
 * The header text is first split into challenges, those that can't be answered are dropped, and
 * the one that fits the credentials best supplies the values for the hashes. The same values are
 * then written into the answer, because the server repeats the calculation from them.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { RequestAuthConfigs } from '@pelmor/contract';

type Credentials = RequestAuthConfigs['digest-auth'];
type Challenge = Map<string, string>;

const hashes = new Map([
  ['MD5', 'md5'],
  ['MD5-SESS', 'md5'],
  ['SHA-256', 'sha256'],
  ['SHA-256-SESS', 'sha256'],
]);

/**
 * The `Authorization` header (RFC 7616) that answers a `WWW-Authenticate` header; nothing when that holds no digest
 * challenge. The credentials' realm and algorithm choose among several.
 */
export function digestAuthorization(
  credentials: Credentials,
  challenges: string,
  { method, url }: { method: string; url: URL },
  clientNonce = randomBytes(16).toString('hex'),
): string | undefined {
  // Challenges without a nonce are dropped first, so a header with nothing else gives undefined
  // and no error.
  const offered = readDigestChallenges(challenges).filter((challenge) => challenge.has('nonce'));
  if (offered.length === 0) return undefined;
  const challenge = chooseChallenge(offered, credentials);
  if (!challenge) throw new Error(describeUnknown(offered));
  const algorithm = algorithmOf(challenge);
  const hash = (...parts: string[]) =>
    createHash(hashes.get(algorithm) ?? '')
      .update(parts.join(':'))
      .digest('hex');

  const { username, password } = credentials;
  const realm = challenge.get('realm') ?? credentials.realm;
  const nonce = challenge.get('nonce') ?? '';
  const uri = url.pathname + url.search;
  const count = '00000001';
  const isSession = algorithm.endsWith('-SESS');
  // Servers of the first standard (RFC 2069) name no `qop`.
  const hasQop = challenge.has('qop');
  const secret = hash(username, realm, password);
  // Without qop this is hash(secret, nonce, hash(method, uri)); a session first mixes both nonces
  // into the secret.
  const response = hash(
    isSession ? hash(secret, nonce, clientNonce) : secret,
    nonce,
    ...(hasQop ? [count, clientNonce, 'auth'] : []),
    hash(method, uri),
  );

  // Sent whenever it went into the hash, since the server can't repeat the calculation without it.
  const cnonce = hasQop || isSession ? clientNonce : undefined;
  const texts = { username, realm, nonce, uri, cnonce, response, opaque: challenge.get('opaque') };
  // Quotes and backslashes are escaped here, after hashing, which used the plain values.
  return `Digest ${[
    ...Object.entries(texts).flatMap(([name, text]) =>
      text === undefined ? [] : `${name}="${text.replace(/["\\]/g, '\\$&')}"`,
    ),
    ...(challenge.has('algorithm') ? [`algorithm=${challenge.get('algorithm')}`] : []),
    ...(hasQop ? ['qop=auth', `nc=${count}`] : []),
  ].join(', ')}`;
}

const algorithmOf = (challenge: Challenge) => (challenge.get('algorithm') ?? 'MD5').toUpperCase();

/**
 * "auth, auth-int" passes, "auth-int" alone doesn't; a missing qop counts as "auth".
 */
const hasPlainQop = (challenge: Challenge) => /(^|,)\s*auth\s*(,|$)/i.test(challenge.get('qop') ?? 'auth');

function describeUnknown(offered: Challenge[]): string {
  const wishes = offered.map((challenge) =>
    hasPlainQop(challenge) ? `the algorithm ${algorithmOf(challenge)}` : `qop="${challenge.get('qop')}"`,
  );
  return `The server wants digest authentication with ${wishes.join(' or ')}, which can't be answered.`;
}

function chooseChallenge(challenges: Challenge[], { realm, algorithm }: Credentials): Challenge | undefined {
  // A matching realm (2) outweighs a matching algorithm (1); equal scores keep the server's order,
  // as the sort is stable.
  const fit = (challenge: Challenge) =>
    2 * Number(challenge.get('realm') === realm) + Number(algorithmOf(challenge) === algorithm.toUpperCase());
  return challenges
    .filter((challenge) => hashes.has(algorithmOf(challenge)) && hasPlainQop(challenge))
    .sort((left, right) => fit(right) - fit(left))[0];
}

/** A word with a value is a parameter; one without begins the next challenge. */
const wordOrParameter = /([^\s,="]+)(?:\s*=\s*(?:"((?:[^"\\]|\\.)*)"|([^\s,]*)))?/g;

function readDigestChallenges(header: string): Challenge[] {
  const challenges: Challenge[] = [];
  // Parameters ahead of the first scheme land in this map, which never joins the list.
  let current: Challenge = new Map();
  for (const [, word = '', quoted, plain] of header.matchAll(wordOrParameter)) {
    const value = quoted?.replace(/\\(.)/g, '$1') ?? plain;
    // An empty quoted value is still a value, so it doesn't begin a challenge.
    if (value !== undefined) {
      current.set(word.toLowerCase(), value);
      continue;
    }
    // Other schemes get a map too, so that their realm can't overwrite that of the digest
    // challenge before them.
    current = new Map();
    if (word.toLowerCase() === 'digest') challenges.push(current);
  }
  return challenges;
}
