import { type BlockNode, maskerOf, type ReportEntry, shorten, valueToText } from '@pelmor/sdk';
import type { PageResponse } from '@pelmor/sdk/ui';
import { proposeFileName } from './body/proposeFileName';

/** An assertion on the whole body has all of it as its actual value. */
const LONGEST_ACTUAL = 300;
/** Scripts may print megabytes, which take seconds to draw. The messages after so many letters are cut short. */
const MOST_PRINTED = 500_000;
/** Some scripts throw a whole response. */
const LONGEST_ERROR = 5000;

/** `secrets` are the values of the secret variables that the request used. */
export const describeFailure = (
  { error, statusMessage, requestMeta }: PageResponse,
  secrets: readonly string[],
): string =>
  maskerOf(requestMeta?.credentialNames, secrets).urlsIn(error || statusMessage || 'Request failed');

/** What the panel stores and shows for a plain response. */
export function buildResponseDocument(response: PageResponse, secrets: readonly string[]): BlockNode {
  const { bodyId, contentType, headers, requestMeta: sent = { headers: [] } } = response;
  const mask = maskerOf(sent.credentialNames, secrets);
  const url = sent.url ?? response.url;
  const results = Object.entries(readResults(response, mask.text)).filter(
    ([, entries]) => entries.length > 0,
  );
  const isProblem = ({ type, passed }: ReportEntry) =>
    passed === false || type === 'capture' || type === 'warning';
  const problems = results.flatMap(([, entries]) => entries.filter(isProblem));
  const failures = problems.filter(({ passed }) => passed === false).length;
  const missed = problems.filter(({ type }) => type === 'capture').length;
  // What the protocol's plugin found in the body, whatever the status says.
  const bodyProblem = response.metadata?.bodyProblem;

  const content: BlockNode[] = [
    {
      type: 'response-body',
      attrs: {
        bodyId,
        contentType,
        size: response.bytesContent,
        fileName: proposeFileName(response),
        problem: bodyProblem,
      },
    },
    { type: 'response-headers', attrs: { headers } },
    {
      type: 'request-headers',
      attrs: {
        headers: sent.headers,
        body: sent.body,
        bodyContentType: sent.bodyContentType,
        masked: {
          headers: sent.headers.map(({ key, value }) => ({ key, value: mask.header(key, value) })),
          body: sent.body && mask.body(sent.body),
        },
      },
    },
    {
      type: 'request-headers-security',
      attrs: {
        method: sent.method,
        url,
        maskedUrl: mask.url(url),
        httpVersion: sent.httpVersion,
        tlsInfo: sent.tlsInfo,
        proxy: sent.proxy,
      },
    },
    ...results.map(([type, entries]) => ({ type, attrs: { entries } })),
  ];
  const { statusCode, statusMessage, elapsedTime } = response;
  // For a collapsed card, which would otherwise look like a success.
  const problem = [bodyProblem, failures > 0 && `${failures} failed`, missed > 0 && `${missed} not captured`]
    .filter(Boolean)
    .join(', ');
  const summary = { statusCode, statusMessage, elapsedTime, url: mask.url(url), problem };
  return asResponseDocument(response, summary, content, [
    'response-body',
    ...results.filter(([, entries]) => entries.some(isProblem)).map(([type]) => type),
  ]);
}

/** For a request that its pre-request script has stopped: what the script printed and tested, and the reason. */
export function buildStoppedDocument(response: PageResponse, secrets: readonly string[]): BlockNode {
  const type = 'script-assertion-results';
  const entries = readResults(response, maskerOf([], secrets).text)[type];
  const summary = { statusCode: 0, statusMessage: 'Not sent' };
  return asResponseDocument(response, summary, [{ type, attrs: { entries } }], [type]);
}

export function asResponseDocument(
  response: PageResponse,
  summary: Record<string, unknown>,
  content: BlockNode[],
  openNodes: string[] = [],
): BlockNode {
  const attrs = {
    ...summary,
    protocol: response.protocol,
    sectionIndex: response.__sectionIndex,
    sectionColorIndex: response.__sectionColorIndex,
    sectionLabel: response.__sectionLabel,
  };
  return {
    type: 'doc',
    attrs,
    content: [{ type: 'response-doc', attrs: { ...attrs, openNodes, activeNode: openNodes[0] }, content }],
  };
}

/** The rows of assertion tables have an operator; all else that hooks report comes from scripts. */
export function readResults(
  { metadata, error }: Pick<PageResponse, 'metadata' | 'error'>,
  hide: (text: string) => string,
): Record<string, ReportEntry[]> {
  const reported: ReportEntry[] = Array.isArray(metadata?.reportEntries) ? metadata.reportEntries : [];
  const quote = (value: unknown) => shorten(hide(valueToText(value)), LONGEST_ACTUAL);
  let left = MOST_PRINTED;
  const readMessage = (message: string) => {
    const text = shorten(hide(message), Math.max(left, LONGEST_ACTUAL));
    left -= text.length;
    return text;
  };
  const entries = reported.map(({ type, passed, operator, message, actual, expected }) => ({
    type,
    passed,
    operator,
    message: readMessage(String(message)),
    // Only a failure shows them.
    ...(passed === false && actual !== undefined && { actual: quote(actual) }),
    ...(passed === false && expected !== undefined && { expected: quote(expected) }),
  }));
  const reason = error && shorten(hide(error), LONGEST_ERROR);
  const failure: ReportEntry[] = reason ? [{ type: 'log', passed: false, message: reason }] : [];
  return {
    'assertion-results': entries.filter(({ operator }) => operator),
    'script-assertion-results': [
      ...failure,
      ...entries.filter(({ type, operator }) => !operator && type !== 'capture'),
    ],
    'capture-results': entries.filter(({ type }) => type === 'capture'),
  };
}
