import type { HeaderEntry, ResponseObject } from '@pelmor/contract';
import { isCredentialHeader, readableBody, secretsIn, stringifyExactJson } from '@pelmor/engine';
import type { ReportEntry } from '@pelmor/sdk';
import type { RequestPreview } from './getRequestPreview';
import { echoesOf } from './maskEchoes';
import type { RunResult } from './RunResult';

/** The list behind it stands nowhere else in a JSON report. */
export const failedAssertions = 'Assertion failed: ';

const httpProtocols = new Set(['rest', 'http', 'https', 'graphql']);

/**
 * Reads a response as the result of a run. A failed assertion fails the request, and so does an error status, unless
 * an assertion asked for it. What a request that never left would have been is read from its blocks.
 */
export function buildRunResult(
  response: ResponseObject,
  readPreview: () => RequestPreview,
  keepBody = true,
): RunResult {
  const { protocol = 'rest', statusCode, requestMeta, metadata } = response;
  const reportEntries = Array.isArray(metadata?.reportEntries)
    ? (metadata.reportEntries as ReportEntry[])
    : undefined;
  const error = response.error || describeFailedAssertions(reportEntries);
  const isGoodStatus = (statusCode >= 200 && statusCode < 400) || metadata?.isStatusExpected === true;
  const answered = httpProtocols.has(protocol) ? isGoodStatus : statusCode > 0;
  const requestHeaders = response.requestHeaders?.length ? response.requestHeaders : requestMeta?.headers;
  const preview = error ? readPreview() : undefined;
  return {
    protocol,
    method: requestMeta?.method || preview?.method,
    url: requestMeta?.url || response.url || preview?.url || '',
    success: answered && !error,
    status: statusCode || undefined,
    statusText: response.statusMessage || undefined,
    durationMs: response.elapsedTime,
    size: response.bytesContent || undefined,
    body: keepBody ? textOfBody(readableBody(response.body, response.contentType)) : undefined,
    error,
    credentialNames: requestMeta?.credentialNames,
    requestHeaders: headerRecord(requestHeaders) ?? preview?.headers,
    requestBody: textOfBody(response.requestBody) ?? preview?.body,
    responseHeaders: keepBody ? headerRecord(response.headers) : undefined,
    reportEntries,
  };
}

/** What a failed script or assertion may quote of the response without its name. */
export function receivedCredentials({ body, contentType, headers = [] }: ResponseObject): string[] {
  const credentials = headers.filter(({ key }) => isCredentialHeader(key));
  const text = textOfBody(readableBody(body, contentType)) ?? '';
  return [
    ...credentials.flatMap(({ key, value }) => echoesOf([key, value])),
    // The answer to a login is short.
    ...secretsIn(text.slice(0, 100_000)),
  ];
}

function describeFailedAssertions(entries: ReportEntry[] = []): string | undefined {
  const failed = entries.filter(({ type, passed }) => type === 'assertion' && passed === false);
  if (failed.length === 0) return undefined;
  return failedAssertions + failed.map((entry) => entry.message + describeActual(entry)).join('; ');
}

/** Without long ones: they can't be cut before their secrets are masked. */
function describeActual({ actual, expected }: ReportEntry): string {
  const text = actual === undefined || expected === undefined ? '' : stringifyExactJson(actual);
  return text && text.length <= 300 ? ` (got ${text})` : '';
}

function textOfBody(body: unknown): string | undefined {
  if (body === undefined || body === null || body === '') return undefined;
  if (typeof body === 'string') return body;
  return body instanceof Uint8Array ? new TextDecoder().decode(body) : stringifyExactJson(body);
}

function headerRecord(headers: readonly HeaderEntry[] = []): Record<string, string> | undefined {
  if (headers.length === 0) return undefined;
  const record: Record<string, string> = {};
  for (const { key, value } of headers) record[key] = value;
  return record;
}
