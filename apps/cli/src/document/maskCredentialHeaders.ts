import { isCredentialHeader, mapTexts, credentialMask as mask } from '@pelmor/engine';
import { echoesOf, hiderOf, maskActual } from './maskEchoes';
import type { RunResult } from './RunResult';

type IsCredential = (name: string) => boolean;

/**
 * A copy that can be shown, sent or stored. The response's body stays as it is: whoever asks for it wants to see what
 * the server sent.
 */
export function maskCredentialHeaders({ secrets = [], ...result }: RunResult): RunResult {
  const isCredential: IsCredential = (name) =>
    isCredentialHeader(name) || result.credentialNames?.includes(name) === true;
  const hide = hiderOf(secrets);
  const echoes = Object.entries(result.requestHeaders ?? {})
    .filter(([name]) => isCredential(name))
    .flatMap(echoesOf);
  const hideEchoes = hiderOf([...secrets, ...echoes]);
  // Errors name the address that failed. They may hold an answer of any length, so each search has its limit.
  const maskUrls = (text: string) =>
    text.replace(/[a-z][a-z0-9+.-]{0,30}:\/\/\S+/gi, (url) => maskUrl(url, isCredential));
  return {
    ...result,
    url: hide(maskUrl(result.url, isCredential)),
    error: result.error && hideEchoes(maskUrls(result.error)),
    requestHeaders: mapTexts(maskHeaders(result.requestHeaders, isCredential), hide),
    requestBody: result.requestBody && hide(result.requestBody),
    responseHeaders: maskHeaders(result.responseHeaders, isCredential),
    reportEntries: result.reportEntries?.map(({ actual, ...entry }) => ({
      ...mapTexts(entry, hideEchoes),
      actual: maskActual(actual, hideEchoes, maskUrls),
    })),
  };
}

function maskHeaders(
  headers: Record<string, string> | undefined,
  isCredential: IsCredential,
): Record<string, string> | undefined {
  const entries = headers && Object.entries(headers);
  return (
    entries && Object.fromEntries(entries.map(([name, value]) => [name, isCredential(name) ? mask : value]))
  );
}

/** API keys and tokens travel in the query too, and before the host: as a password, or as a user without one. */
function maskUrl(url: string, isCredential: IsCredential): string {
  return url
    .replace(/^([a-z][a-z0-9+.-]*:\/\/)([^/?#:@]*)(:[^/?#@]*)?@/i, (_, scheme, user, password = ':') =>
      password === ':' ? `${scheme}${mask}@` : `${scheme}${user}:${mask}@`,
    )
    .replace(/([?&])([^=&#]{0,1000})=([^&#]+)/g, (pair, start, name) =>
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
