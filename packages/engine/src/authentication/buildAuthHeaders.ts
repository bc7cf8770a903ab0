import type { KeyValueRow, RequestAuth } from '@pelmor/contract';

/**
 * The header rows to send, led by the authentication's own. A row of the headers table takes the place of
 * an earlier one of the same name, so an explicit `Authorization` holds over the authentication block.
 */
export function buildAuthHeaders(rows: readonly KeyValueRow[] = [], auth?: RequestAuth): KeyValueRow[] {
  const headers = new Map<string, KeyValueRow>();
  const own = authRow(auth, 'header');
  if (own) headers.set(own.key.toLowerCase(), own);
  for (const { key, value, enabled, omitIfUnresolved } of rows) {
    const name = key.trim().toLowerCase();
    if (enabled === false || name === '' || isMultipart(name, value)) continue;
    headers.set(name, { key, value, enabled: true, omitIfUnresolved: omitIfUnresolved === true });
  }
  return [...headers.values()];
}

/** The query parameter that the authentication asks for, if any. */
export function authQueryRow(auth?: RequestAuth): KeyValueRow | undefined {
  return authRow(auth, 'query');
}

/** Credentials that must be encoded or signed, which is done with their filled values just before sending. */
export function lateAuth(auth?: RequestAuth): RequestAuth | undefined {
  const isWritten = ['none', 'bearer-token', 'api-key', 'oauth2'].includes(auth?.type ?? 'none');
  return auth?.enabled && !isWritten ? auth : undefined;
}

function authRow(auth: RequestAuth | undefined, place: 'header' | 'query'): KeyValueRow | undefined {
  if (!auth?.enabled || !auth.config) return undefined;
  const row = (key: string, value: string) => ({
    key,
    value,
    enabled: true,
    omitIfUnresolved: false,
    isCredential: true,
  });
  if (auth.type === 'bearer-token' && place === 'header')
    return row('Authorization', `Bearer ${auth.config.token}`);
  if (auth.type === 'api-key') {
    const asked = auth.config.in === 'query' ? 'query' : 'header';
    return asked === place && auth.config.key !== '' ? row(auth.config.key, auth.config.value) : undefined;
  }
  if (auth.type === 'oauth2') {
    const { accessToken, headerPrefix, tokenType, addTokenTo } = auth.config;
    if ((addTokenTo === 'query') !== (place === 'query')) return undefined;
    if (place === 'query') return accessToken ? row('access_token', accessToken) : undefined;
    return row('Authorization', `${headerPrefix || tokenType || 'Bearer'} ${accessToken}`);
  }
  return undefined;
}

/** The multipart body brings its own header, which alone knows the boundary. */
function isMultipart(name: string, value: string): boolean {
  return name === 'content-type' && value.trim().toLowerCase().startsWith('multipart/form-data');
}
