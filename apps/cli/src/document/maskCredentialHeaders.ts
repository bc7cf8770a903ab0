import { mapTexts, credentialMask as mask, maskerOf } from '@pelmor/engine';
import type { RequestDescription } from '@pelmor/engine/node';
import { hideSecrets, knownSecrets } from './knownSecrets';
import { echoesOf, maskActual } from './maskEchoes';
import type { RunResult } from './RunResult';

type IsCredential = (name: string) => boolean;

/**
 * A copy that can be shown, sent or stored. The response's body stays as it is: whoever asks for it wants to see what
 * the server sent.
 */
export function maskCredentialHeaders({ secrets = [], masked, ...sent }: RunResult): RunResult {
  const result = masked ? withMasks(sent, masked) : sent;
  const { isCredential, url, urlsIn } = maskerOf(result.credentialNames, secrets);
  const all = [...secrets, ...knownSecrets()];
  const hide = maskerOf([], all).text;
  const hideEchoes = maskerOf([], [...all, ...sentCredentials(sent)]).text;
  const hideAll = (text: string) => hideEchoes(urlsIn(text));
  return {
    ...result,
    url: hideBehindHost(url(result.url)),
    error: result.error && hideAll(result.error),
    // Without a status it is the error.
    statusText: result.status ? result.statusText : result.statusText && hideAll(result.statusText),
    requestHeaders: mapTexts(maskHeaders(result.requestHeaders, isCredential), hide),
    requestBody: result.requestBody && hide(result.requestBody),
    responseHeaders: maskHeaders(result.responseHeaders, isCredential),
    reportEntries: result.reportEntries?.map(({ actual, ...entry }) => ({
      ...mapTexts(entry, hideAll),
      actual: maskActual(actual, hideEchoes, urlsIn),
    })),
  };
}

/** The host of an address stays: a report without it can't be read. */
function withMasks(sent: RunResult, { url, headers, body }: RequestDescription): RunResult {
  const [, origin = ''] = beforePath.exec(sent.url) ?? [];
  const shown = url.replace(beforePath, () => origin).replaceAll(encodeURIComponent(mask), mask);
  const isMasked = (text?: string | null) => text?.includes(mask);
  const withShown = (text?: string) => (sent.url ? text?.replaceAll(sent.url, () => shown) : text);
  return {
    ...sent,
    url: shown,
    error: withShown(sent.error),
    statusText: withShown(sent.statusText),
    requestHeaders:
      sent.requestHeaders &&
      Object.fromEntries(
        Object.entries(sent.requestHeaders).map(([name, value]) => [
          name,
          isMasked(headers[name]) ? (headers[name] ?? value) : value,
        ]),
      ),
    requestBody: isMasked(body) ? (body ?? undefined) : sent.requestBody,
  };
}

const beforePath = /^([a-z][a-z0-9+.-]*:\/\/[^/?#]*)/i;

function hideBehindHost(url: string): string {
  const [origin = ''] = beforePath.exec(url) ?? [];
  return origin + hideSecrets(url.slice(origin.length));
}

/** The credentials in a request's headers, in the forms that a server may echo. */
export function sentCredentials({ requestHeaders = {}, credentialNames }: RunResult): string[] {
  const { isCredential } = maskerOf(credentialNames);
  return Object.entries(requestHeaders)
    .filter(([name]) => isCredential(name))
    .flatMap(echoesOf);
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
