import {
  type OAuth2Credentials,
  readLeniently,
  readLiteral,
  replaceReferences,
  valueToText,
} from '@pelmor/sdk';
import { describeOAuthError } from '../../shared/authorization';

/**
 * As the runtime variables hold it: whole under the name of its owner, for the blocks of that owner, and each value of
 * the latest under `<prefix>_<name>`, for the user's own references. Null takes the place of an earlier token's value.
 */
export interface Token {
  access_token: string;
  token_type: string;
  refresh_token: string | null;
  /** In milliseconds since 1970. */
  expires_at: number | null;
}

const tokenNames = ['access_token', 'token_type', 'refresh_token', 'expires_at'] as const;

export async function sha256(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  return base64Url(new Uint8Array(digest));
}

export const base64Url = (bytes: Uint8Array): string =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '');

/**
 * Which token is whose: a digest of the server, the client and the user, since names of variables are logged. A block
 * without a server means the environment's only login. Those of `global` were made without an environment, so they may
 * be at the server of another one.
 */
export async function ownerOf(
  { tokenUrl, clientId, grantType, username, variablePrefix }: OAuth2Credentials,
  sources: Parameters<typeof replaceReferences>[1],
  global: Record<string, unknown> = {},
): Promise<string> {
  const isOwn = ([name, { access_token }]: [string, Record<string, unknown>]) =>
    access_token !== Object(global[name]).access_token;
  const [only, another] = tokenUrl ? [] : tokensIn(variablePrefix, sources.runtimeVariables).filter(isOwn);
  if (only && !another) return only[0].slice(variablePrefix.length + 1);
  const login = JSON.stringify([tokenUrl, clientId, grantType === 'password' ? username : '']);
  return `token_${(await sha256(readLiteral(replaceReferences(login, sources, true)))).slice(0, 22)}`;
}

export const tokenVariables = (prefix: string, owner: string, token: Token): Record<string, unknown> => ({
  ...Object.fromEntries(tokenNames.map((name) => [`${prefix}_${name}`, token[name]])),
  [`${prefix}_${owner}`]: token,
});

const tokensIn = (prefix: string, variables: Record<string, unknown> = {}) =>
  Object.entries(variables).filter(
    (entry): entry is [string, Record<string, unknown>] =>
      entry[0].startsWith(`${prefix}_token_`) && entry[1] instanceof Object,
  );

const tokensOfOthers = (prefix: string, owner: string, variables: Record<string, unknown>) =>
  tokensIn(prefix, variables).flatMap(([name, token]) => (name === `${prefix}_${owner}` ? [] : [token]));

/**
 * The latest values without those of other owners. Earlier versions stored only these, and a request that captures a
 * token changes only some of them. Where an environment has none, those of `global` show, whose owner may have logged in
 * anew in the environment.
 */
function latestFor(prefix: string, owner: string, variables: Record<string, unknown>, global = {}) {
  const others = [...tokensOfOthers(prefix, owner, variables), ...tokensOfOthers(prefix, '', global)];
  const latest = tokenNames.map((name) => [name, variables[`${prefix}_${name}`]] as const);
  return Object.fromEntries(latest.filter(([name, value]) => others.every((token) => token[name] !== value)));
}

/** The variables that hold a token. Its owner comes last: the core logs the only one out with the access token. */
export const namesOfToken = (prefix: string, owner: string, variables: Record<string, unknown>): string[] =>
  [...Object.keys(latestFor(prefix, owner, variables)), owner]
    .map((name) => `${prefix}_${name}`)
    .filter((name) => Object.hasOwn(variables, name));

const asText = (value: unknown) => (value === undefined || value === null ? '' : valueToText(value));

export function storedToken(
  prefix: string,
  owner: string,
  variables: Record<string, unknown> = {},
  global?: Record<string, unknown>,
): Token | undefined {
  const latest = latestFor(prefix, owner, variables, global);
  const own = Object(variables[`${prefix}_${owner}`]);
  // The user may have captured a newer one than the block has got, or emptied it. With several owners, it may be another's.
  const isOwn =
    latest.access_token !== undefined &&
    (!own.access_token || tokensOfOthers(prefix, owner, variables).length === 0);
  const stored = isOwn ? { ...own, ...latest } : own;
  const [access_token, token_type, refresh_token, expires_at] = tokenNames.map((name) =>
    asText(stored[name]),
  );
  if (!access_token) return undefined;
  return {
    access_token,
    token_type: token_type || 'Bearer',
    refresh_token: refresh_token || null,
    expires_at: Number(expires_at) || null,
  };
}

export const isExpiredAt = ({ expires_at }: Token, time: number): boolean =>
  expires_at !== null && expires_at <= time;

/** JSON or form-encoded, whatever its content type claims. Some servers report an error with status 200. */
export function readTokenAnswer(status: number, body: string, askedAt: number): Token {
  const json = readLeniently(body);
  const fields: Record<string, unknown> =
    typeof json === 'object' && json !== null
      ? { ...json }
      : Object.fromEntries(new URLSearchParams(body.trim()));
  const field = (name: string) => asText(fields[name]);
  if (status >= 300 || !field('access_token')) {
    const reason = describeOAuthError(field('error'), field('error_description')) || field('message');
    throw new Error(reason || `The token_url answered with status ${status} and no token.`);
  }
  const seconds = Number(field('expires_in'));
  return {
    access_token: field('access_token'),
    token_type: field('token_type') || 'Bearer',
    refresh_token: field('refresh_token') || null,
    expires_at: seconds > 0 ? askedAt + Math.round(seconds * 1000) : null,
  };
}
