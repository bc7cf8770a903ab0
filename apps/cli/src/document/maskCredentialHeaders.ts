import { isCredentialHeader } from '@pelmor/engine';
import type { RunResult } from './RunResult';

type IsCredential = (name: string) => boolean;

const mask = '••••••';

/** A copy that can be shown, sent or stored. */
export function maskCredentialHeaders(result: RunResult): RunResult {
  const isCredential: IsCredential = (name) =>
    isCredentialHeader(name) || result.credentialNames?.includes(name) === true;
  return {
    ...result,
    url: maskUrl(result.url, isCredential),
    // Errors name the address that failed.
    ...(result.error && {
      error: result.error.replace(/[a-z][a-z0-9+.-]*:\/\/\S+/gi, (url) => maskUrl(url, isCredential)),
    }),
    ...(result.requestHeaders && { requestHeaders: maskHeaders(result.requestHeaders, isCredential) }),
    ...(result.responseHeaders && { responseHeaders: maskHeaders(result.responseHeaders, isCredential) }),
  };
}

function maskHeaders(headers: Record<string, string>, isCredential: IsCredential): Record<string, string> {
  const entries = Object.entries(headers);
  return Object.fromEntries(entries.map(([name, value]) => [name, isCredential(name) ? mask : value]));
}

/** API keys and tokens travel in the query too, and before the host: as a password, or as a user without one. */
function maskUrl(url: string, isCredential: IsCredential): string {
  return url
    .replace(/^([a-z][a-z0-9+.-]*:\/\/)([^/?#:@]*)(:[^/?#@]*)?@/i, (_, scheme, user, password = ':') =>
      password === ':' ? `${scheme}${mask}@` : `${scheme}${user}:${mask}@`,
    )
    .replace(/([?&])([^=&#]*)=([^&#]+)/g, (pair, start, name) =>
      isCredential(decoded(name)) || /signature|^(sig|code|jwt|pwd|pass)$/i.test(name)
        ? `${start}${name}=${mask}`
        : pair,
    );
}

function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
