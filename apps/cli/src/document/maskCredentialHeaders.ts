import { isCredentialHeader } from '@pelmor/engine';
import type { RunResult } from './RunResult';

const mask = '••••••';

/** A copy that can be shown, sent or stored. */
export function maskCredentialHeaders(result: RunResult): RunResult {
  return {
    ...result,
    url: maskUrl(result.url),
    ...(result.requestHeaders && { requestHeaders: maskHeaders(result.requestHeaders) }),
    ...(result.responseHeaders && { responseHeaders: maskHeaders(result.responseHeaders) }),
  };
}

function maskHeaders(headers: Record<string, string>): Record<string, string> {
  const entries = Object.entries(headers);
  return Object.fromEntries(entries.map(([name, value]) => [name, isCredentialHeader(name) ? mask : value]));
}

/** API keys and tokens travel in the query too, passwords before the host. */
function maskUrl(url: string): string {
  return url
    .replace(/^([a-z][a-z0-9+.-]*:\/\/[^/?#:@]*):[^/?#@]*@/i, `$1:${mask}@`)
    .replace(/([?&])([^=&#]*)=([^&#]+)/g, (pair, start, name) =>
      isCredentialHeader(name) || /signature|^(sig|code|jwt|pwd|pass)$/i.test(name)
        ? `${start}${name}=${mask}`
        : pair,
    );
}
