import { mapTexts, credentialMask as mask, maskerOf, secretsIn, shorten, splitAtFirst } from '@pelmor/engine';
import { failedAssertions } from './buildRunResult';
import { hideSecrets, knownSecrets } from './knownSecrets';
import { echoesOf, maskActual } from './maskEchoes';
import type { RunResult } from './RunResult';

/** Some scripts throw a whole response, or print one before their tests say what failed. */
const longestError = 5000;

/**
 * A copy that can be shown, sent or stored. The response's body stays as it is: whoever asks for it wants to see what
 * the server sent.
 */
export function maskCredentialHeaders({ secrets = [], ...result }: RunResult): RunResult {
  const { credentialNames } = result;
  // A server may echo what was sent.
  const hider = maskerOf(credentialNames, [...secrets, ...knownSecrets(), ...sentCredentials(result)]);
  return {
    ...result,
    url: hideBehindHost(maskerOf(credentialNames, secrets).url(result.url)),
    error: result.error && shortenThrown(hider.message(result.error)),
    statusText: result.statusText && hider.message(result.statusText),
    requestHeaders: mapHeaders(result.requestHeaders, hider.header),
    requestBody: result.requestBody && hider.body(result.requestBody),
    responseHeaders: mapHeaders(result.responseHeaders, (name, value) =>
      hider.isCredential(name) ? mask : hider.message(value),
    ),
    reportEntries: result.reportEntries?.map(({ actual, name = '', ...entry }) => ({
      ...mapTexts(entry, hider.message),
      message: hider.urlsIn(name) + hider.message(entry.message.slice(name.length)),
      actual: maskActual(actual, hider),
    })),
  };
}

const shortenThrown = (error: string) =>
  error.startsWith(failedAssertions) || error.length <= longestError
    ? error
    : shorten(error, longestError / 2) + error.slice(-longestError / 2);

const beforePath = /^([a-z][a-z0-9+.-]*:\/\/[^/?#]*)/i;

function hideBehindHost(url: string): string {
  const [origin = ''] = beforePath.exec(url) ?? [];
  return origin + hideSecrets(url.slice(origin.length));
}

/** The credentials of a request, in the forms that a server may echo. */
export function sentCredentials({
  url,
  requestHeaders = {},
  requestBody = '',
  credentialNames,
}: RunResult): string[] {
  const { isCredential } = maskerOf(credentialNames);
  const query = new URLSearchParams(splitAtFirst(url, '?')[1]);
  const credentials = [...Object.entries(requestHeaders), ...query].filter(([name]) => isCredential(name));
  return [...credentials.flatMap(echoesOf), ...secretsIn(requestBody, true)];
}

const mapHeaders = (
  headers: Record<string, string> | undefined,
  change: (name: string, value: string) => string,
) =>
  headers && Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, change(name, value)]));
