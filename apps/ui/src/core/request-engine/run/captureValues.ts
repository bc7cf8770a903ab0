import type { KeyValueRow, RequestState, ResponseState } from '@pelmor/contract';
import {
  evaluateCapture,
  mapTexts,
  readableBody,
  readLeniently,
  readLiteral,
  replaceReferences,
  runnerSources,
  type SectionDocument,
} from '@pelmor/engine';

/** What the rows of a `runtime-variables` block ask for. Null takes the place of a value that isn't there any more. */
export function captureValues(
  rows: readonly KeyValueRow[],
  request: RequestState,
  response: ResponseState,
  section: SectionDocument,
): Record<string, unknown> {
  const fill = (text: string) => replaceReferences(text, runnerSources(section, request));
  const { method, url, headers, body } = response.requestMeta ?? {};
  const filled = mapTexts({ ...request, binary: undefined }, (text) => readLiteral(fill(text)));
  const req = { ...filled, ...(url && { method, url, headers }), body: body ?? filled.body };

  // Decoded and parsed once for all rows, and only when one asks for it.
  let parsed: { body: unknown } | undefined;
  const readBody = () => {
    parsed ??= { body: readLeniently(readableBody(response.body, response.contentType)) };
    return parsed.body;
  };
  const res = Object.defineProperties(
    { time: response.timing.duration, size: response.bytesContent },
    { ...Object.getOwnPropertyDescriptors(response), body: { get: readBody } },
  );
  return Object.fromEntries(
    rows.map(({ key, value }) => [key, evaluateCapture(fill(value), { req, res }) ?? null]),
  );
}
