import { mapTexts, credentialMask as mask, maskerOf } from '@pelmor/engine';
import { echoesOf, maskActual } from './maskEchoes';
import type { RunResult } from './RunResult';

type IsCredential = (name: string) => boolean;

/**
 * A copy that can be shown, sent or stored. The response's body stays as it is: whoever asks for it wants to see what
 * the server sent.
 */
export function maskCredentialHeaders({ secrets = [], ...result }: RunResult): RunResult {
  const { isCredential, text: hide, url, urlsIn: maskUrls } = maskerOf(result.credentialNames, secrets);
  const hideEchoes = maskerOf([], [...secrets, ...sentCredentials(result)]).text;
  return {
    ...result,
    url: url(result.url),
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
