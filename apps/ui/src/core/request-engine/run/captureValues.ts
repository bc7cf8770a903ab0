import type { KeyValueRow, RequestState, ResponseState } from '@pelmor/contract';
import {
  captureRows,
  mapTexts,
  readableBody,
  readLeniently,
  readLiteral,
  replaceReferences,
  runnerSources,
  type SectionDocument,
} from '@pelmor/engine';

/** Writes what the rows of a `runtime-variables` block ask for into `captured`, and gives back those that find nothing. */
export function captureValues(
  rows: readonly KeyValueRow[],
  request: RequestState,
  response: ResponseState,
  section: SectionDocument,
  captured: Record<string, unknown>,
): KeyValueRow[] {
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
  const filledRows = rows.map((row) => ({ ...row, value: fill(row.value) }));
  return captureRows(filledRows, { req, res }, captured);
}
