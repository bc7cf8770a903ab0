import { readLeniently, valueToText } from '@pelmor/sdk';
import { describeOAuthError } from '../../shared/authorization';

/** As the runtime variables hold it, each under `<prefix>_<name>`. Null takes the place of an earlier token's value. */
export interface Token {
  access_token: string;
  token_type: string;
  refresh_token: string | null;
  /** In milliseconds since 1970. */
  expires_at: number | null;
}

export const tokenNames = ['access_token', 'token_type', 'refresh_token', 'expires_at'] as const;

export const tokenVariables = (prefix: string, token: Token): Record<string, unknown> =>
  Object.fromEntries(tokenNames.map((name) => [`${prefix}_${name}`, token[name]]));

const asText = (value: unknown) => (value === undefined || value === null ? '' : valueToText(value));

export function storedToken(prefix: string, variables: Record<string, unknown> = {}): Token | undefined {
  const [access_token, token_type, refresh_token, expires_at] = tokenNames.map((name) =>
    asText(variables[`${prefix}_${name}`]),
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
