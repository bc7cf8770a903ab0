import type { HeaderEntry } from '@pelmor/contract';
import { formatExactJson } from '../capture/exactJson';
import { takeText } from './takeText';

/**
 * A response's bytes as text where its content type says so, and then used up, else the bytes. JSON is indented on
 * demand.
 */
export function decodeBody(
  bytes: Uint8Array | null | undefined,
  contentType: string | null,
  indentJson: boolean,
): string | Uint8Array | null {
  if (!bytes) return null;
  const type = contentType?.toLowerCase() ?? '';
  if (!type.includes('json') && !type.includes('text/')) return bytes;
  const decoder = decoderFor(contentType);
  let text: string;
  try {
    text = decoder.encoding === 'utf-8' ? takeText(bytes) : decodeWhole(bytes, decoder);
  } catch {
    throw new Error('The response is too large to be read as text.');
  }
  return indentJson && type.includes('json') ? formatExactJson(text) : text;
}

/** A response's body for those who read text: bytes of whatever type are decoded. */
export function readableBody(body: unknown, contentType: string | null = null): unknown {
  return body instanceof Uint8Array ? decodeWhole(body, decoderFor(contentType)) : body;
}

/** As a stream, since in a single step Node reads windows-1252 as Latin-1, which has no "€". */
const decodeWhole = (bytes: Uint8Array, decoder: ReturnType<typeof decoderFor>): string =>
  decoder.decode(bytes, { stream: true }) + decoder.decode();

/** For the encoding that a content type names, else for UTF-8. */
function decoderFor(contentType: string | null) {
  try {
    return new TextDecoder(/;\s*charset\s*=\s*["']?([^"';\s]+)/i.exec(contentType ?? '')?.[1]);
  } catch {
    // A name that nobody knows.
    return new TextDecoder();
  }
}

export function contentTypeOf(headers: readonly HeaderEntry[]): string | null {
  return headers.find(({ key }) => key.toLowerCase() === 'content-type')?.value ?? null;
}
