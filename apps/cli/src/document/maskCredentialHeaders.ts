import { mapTexts, credentialMask as mask, maskerOf, sentSecrets } from '@pelmor/engine';
import type { RequestDescription } from '@pelmor/engine/node';
import { hideSecrets, knownSecrets } from './knownSecrets';
import { echoesOf, maskActual } from './maskEchoes';
import type { RunResult } from './RunResult';

/**
 * A copy that can be shown, sent or stored. The response's body stays as it is: whoever asks for it wants to see what
 * the server sent.
 */
export function maskCredentialHeaders({ secrets = [], masked, ...sent }: RunResult): RunResult {
  const result = masked ? withMasks(sent, masked) : sent;
  const { credentialNames } = result;
  const all = [...secrets, ...knownSecrets()];
  const own = maskerOf(credentialNames, all);
  // A server may echo what was sent.
  const answer = maskerOf(credentialNames, [...all, ...sentCredentials(sent)]);
  return {
    ...result,
    url: hideBehindHost(maskerOf(credentialNames, secrets).url(result.url)),
    error: result.error && answer.message(result.error),
    statusText: result.statusText && answer.message(result.statusText),
    requestHeaders: mapHeaders(result.requestHeaders, own.header),
    requestBody: result.requestBody && own.body(result.requestBody),
    responseHeaders: mapHeaders(result.responseHeaders, (name, value) =>
      own.isCredential(name) ? mask : answer.message(value),
    ),
    reportEntries: result.reportEntries?.map(({ actual, name = '', ...entry }) => ({
      ...mapTexts(entry, answer.message),
      message: answer.text(answer.urlsIn(name)) + answer.message(entry.message.slice(name.length)),
      actual: maskActual(actual, answer),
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

/** The credentials of a request, in the forms that a server may echo. */
export function sentCredentials({
  requestHeaders = {},
  requestBody = '',
  credentialNames,
}: RunResult): string[] {
  const { isCredential } = maskerOf(credentialNames);
  const headers = Object.entries(requestHeaders).filter(([name]) => isCredential(name));
  return [...headers.flatMap(echoesOf), ...sentSecrets(requestBody)];
}

const mapHeaders = (
  headers: Record<string, string> | undefined,
  change: (name: string, value: string) => string,
) =>
  headers && Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, change(name, value)]));
