import type { HeaderEntry, KeyValueRow, PelmBlock } from '@pelmor/contract';
import { getTable } from '../request/getTable';
import { findNodes } from '../request/nodes';
import { readLiteral } from '../variables/literalText';
import { getValueAtPath, readLeniently } from './getValueAtPath';
import { valueToText } from './valueToText';

/** The request that was sent, as `{{$req.…}}` sees it. */
export interface RequestView {
  url?: string;
  method?: string;
  requestHeaders?: Record<string, string>;
  requestBody?: unknown;
}

/** The response that came back, as `{{$res.…}}` sees it. */
export interface ResponseView {
  status?: number;
  statusText?: string;
  /** The headers as a list; a repeated name such as `set-cookie` is only whole here. */
  headers?: HeaderEntry[];
  responseHeaders?: Record<string, string>;
  body?: unknown;
  durationMs?: number;
  size?: number;
}

/** What the two source names of a capture expression look into. */
export interface CaptureSources {
  req: unknown;
  res: unknown;
}

const wholeExpression = /^\{\{\s*\$(\w+)\.([^}]+?)\s*\}\}$/;
const expression = /\{\{\s*\$(\w+)\.([^}]+?)\s*\}\}/g;

/** The rows that ask for values of the section's request or response. */
export function collectRuntimeVariableRows(blocks: PelmBlock[]): KeyValueRow[] {
  const section: PelmBlock = { type: 'doc', content: blocks };
  const listed = findNodes(section, 'runtime-variables').flatMap((block) =>
    Array.isArray(block.attrs?.rows) ? (block.attrs.rows as KeyValueRow[]) : [],
  );
  return [...listed, ...getTable('runtime-variables', section)].filter(
    (row) => row?.key && row.value && row.enabled !== false,
  );
}

/** `captureRows` for a request and response as the command line has them. */
export function applyRuntimeCaptures(
  rows: readonly KeyValueRow[],
  request: RequestView,
  response: ResponseView,
  captured: Record<string, unknown>,
): KeyValueRow[] {
  return captureRows(rows, captureSources(request, response), captured);
}

/** Writes what the rows capture into `captured`. Gives back those that find nothing, whose names stay as they were. */
export function captureRows(
  rows: readonly KeyValueRow[],
  sources: CaptureSources,
  captured: Record<string, unknown>,
): KeyValueRow[] {
  return rows.filter((row) => {
    if (row.enabled === false) return false;
    const value = evaluateCapture(row.value, sources);
    if (value === undefined || value === null) return true;
    captured[row.key] = value;
    return false;
  });
}

/**
 * The value of a capture row. One whole expression keeps the value's type and gives undefined when it finds
 * nothing; any other text gets its expressions filled in, those without a value by nothing, unless none has one. What is
 * captured is never filled in again, so variables in the template must be filled before.
 */
export function evaluateCapture(template: string, sources: CaptureSources): unknown {
  const text = template.trim();
  const whole = wholeExpression.exec(text);
  if (whole) {
    const value = lookUp(whole, sources);
    const read = readLeniently(value);
    return typeof read === 'object' && read !== null ? read : value;
  }
  const values: unknown[] = [];
  const filled = text.replace(expression, (...match: string[]) => {
    const value = lookUp(match, sources) ?? undefined;
    values.push(value);
    return value === undefined ? '' : valueToText(value);
  });
  if (values.length > 0 && values.every((value) => value === undefined)) return undefined;
  return filled.trim() === '' ? '' : readLiteral(filled);
}

function lookUp(match: readonly string[], sources: CaptureSources): unknown {
  const [, source = '', path = ''] = match;
  return source === 'req' || source === 'res' ? getValueAtPath(sources[source], path) : undefined;
}

function captureSources(request: RequestView, response: ResponseView): CaptureSources {
  // Parsed once for all rows, and only when a row asks for the body.
  let body: { value: unknown } | undefined;
  return {
    req: {
      url: request.url,
      method: request.method,
      headers: headerList(request.requestHeaders),
      body: readLeniently(request.requestBody),
      queryParams: [],
    },
    res: {
      status: response.status,
      statusText: response.statusText,
      headers: response.headers?.length ? response.headers : headerList(response.responseHeaders),
      get body() {
        body ??= { value: readLeniently(response.body) };
        return body.value;
      },
      time: response.durationMs,
      size: response.size,
    },
  };
}

function headerList(headers: Record<string, string> = {}): HeaderEntry[] {
  return Object.entries(headers).map(([key, value]) => ({ key, value }));
}
