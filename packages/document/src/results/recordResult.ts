import { parsePelmBlockYaml } from '../blocks/parsePelmBlocks';
import { findPelmFences } from '../text/findPelmFences';
import { writeYaml } from '../yaml/writeYaml';

/** What of a request's result goes into a document. */
export interface RecordableResult {
  success: boolean;
  status?: number;
  statusText?: string;
  durationMs: number;
  size?: number;
  requestHeaders?: Record<string, string>;
  requestBody?: string;
  responseHeaders?: Record<string, string>;
  body?: string;
  error?: string;
}

export interface RecordOptions {
  /** The time of recording. */
  now?: Date;
  /** The uid of the new block. */
  uid?: string;
}

export interface LocatedBlock {
  start: number;
  end: number;
  type?: string;
  uid?: string;
  requestUid?: string;
  content?: unknown;
}

const heading = '## Response recorded';
const longestBody = 20_000;

function textOrNothing(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** Lists the places of a document's `pelm` blocks, readable or not. */
export function scanPelmBlocks(text: string): LocatedBlock[] {
  return findPelmFences(text).map(({ start, end, body }) => {
    const block = parsePelmBlockYaml(body);
    const uid = textOrNothing(block?.attrs?.uid);
    const requestUid = textOrNothing(block?.attrs?.requestUid);
    return {
      start,
      end,
      ...(block ? { type: block.type, content: block.content } : {}),
      ...(uid ? { uid } : {}),
      ...(requestUid ? { requestUid } : {}),
    };
  });
}

/** Writes a result as a `response` block, without a line break at the end. */
export function buildResponseBlock(
  result: RecordableResult,
  requestUid: string,
  options: RecordOptions = {},
): string {
  const { status, statusText, size, requestHeaders, requestBody, responseHeaders, body, error } = result;
  const isCut = body !== undefined && body.length > longestBody;
  const attrs = {
    uid: options.uid ?? crypto.randomUUID(),
    requestUid,
    capturedAt: (options.now ?? new Date()).toISOString(),
    success: result.success,
    ...(status === undefined ? {} : { status }),
    ...(statusText === undefined ? {} : { statusText }),
    durationMs: result.durationMs,
    ...(size === undefined ? {} : { size }),
    ...(requestHeaders ? { requestHeaders } : {}),
    ...(requestBody ? { requestBody } : {}),
    ...(responseHeaders ? { responseHeaders } : {}),
    // Half a character at the cut would make one escaped line of the whole body.
    ...(body === undefined ? {} : { body: body.slice(0, longestBody).replace(/[\uD800-\uDBFF]$/, '') }),
    ...(isCut ? { truncated: true } : {}),
    ...(error ? { error } : {}),
  };
  return `\`\`\`pelm\n---\n${writeYaml({ type: 'response', attrs })}---\n\`\`\``;
}

/** Whether the heading of a record stands right before it, as text or as the block that the editor makes of it. */
function findHeading(text: string, blocks: readonly LocatedBlock[], record: LocatedBlock) {
  const before = text.slice(0, record.start).trimEnd();
  if (before.endsWith(heading)) return { start: before.length - heading.length, isBlock: false };
  const last = blocks[blocks.indexOf(record) - 1];
  const isHeading = last?.type === 'heading' && last.content === heading.replace(/^#+ /, '');
  return isHeading && before.length === last.end ? { start: record.start, isBlock: true } : undefined;
}

/**
 * Records a result after the block of its request, in place of that request's earlier record; every other character
 * of the document stays. Nothing when no block has the uid.
 */
export function recordResult(
  text: string,
  requestUid: string,
  result: RecordableResult,
  options: RecordOptions = {},
): string | undefined {
  const blocks = scanPelmBlocks(text);
  const target = blocks.find(({ uid }) => uid === requestUid);
  if (!target) return undefined;
  const following = blocks.slice(blocks.indexOf(target) + 1);
  const separator = following.findIndex(({ type }) => type === 'request-separator');
  const section = separator < 0 ? following : following.slice(0, separator);
  const record = section.find((block) => block.type === 'response' && block.requestUid === requestUid);

  const block = buildResponseBlock(result, requestUid, options);
  const place = record && findHeading(text, blocks, record);
  const insertion = place?.isBlock ? block : `${heading}\n\n${block}`;
  const start = place?.start ?? record?.start ?? target.end;
  const lineEnd = /\r\n/.test(text.slice(target.start, target.end)) ? '\r\n' : '\n';
  const written = (record ? insertion : `\n\n${insertion}`).replaceAll('\n', lineEnd);
  return text.slice(0, start) + written + text.slice(record?.end ?? target.end);
}
