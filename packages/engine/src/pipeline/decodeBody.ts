import type { HeaderEntry } from '@pelmor/contract';
import { takeText } from './takeText';

/** A response's bytes as text where its content type says so, else the bytes. Unless kept, they are then used up. */
export function decodeBody(
  bytes: Uint8Array | null | undefined,
  contentType: string | null,
  keepBytes = false,
): string | Uint8Array | null {
  if (!bytes) return null;
  const type = contentType?.toLowerCase() ?? '';
  if (!type.includes('json') && !type.includes('text/')) return bytes;
  const decoder = decoderFor(contentType);
  try {
    if (decoder.encoding !== 'utf-8') return decodeWhole(bytes, decoder);
    return keepBytes ? decoder.decode(bytes) : takeText(bytes);
  } catch {
    throw new Error('The response is too large to be read as text.');
  }
}

/**
 * Gives a response a `body` that is made when somebody first reads it: most never do, and a large text takes a second.
 * Whoever sets another body ends `bodyBytes`, so that what is shown is theirs.
 */
export function setLazyBody(
  response: { body: unknown; bodyBytes?: Uint8Array },
  bodyBytes: Uint8Array,
  read: () => unknown,
): void {
  let made: { body: unknown } | undefined;
  response.bodyBytes = bodyBytes;
  Object.defineProperty(response, 'body', {
    enumerable: true,
    get() {
      made ??= { body: read() };
      return made.body;
    },
    set(body: unknown) {
      made = { body };
      delete response.bodyBytes;
    },
  });
}

/** A response's body for those who read text: bytes of whatever type are decoded. */
export function readableBody(body: unknown, contentType: string | null = null): unknown {
  return body instanceof Uint8Array ? decodeWhole(body, decoderFor(contentType)) : body;
}

/** As a stream, since in a single step Node reads windows-1252 as Latin-1, which has no "€". */
const decodeWhole = (bytes: Uint8Array, decoder: ReturnType<typeof decoderFor>): string =>
  decoder.decode(bytes, { stream: true }) + decoder.decode();

/** For the encoding that a content type names, else for UTF-8. */
export function decoderFor(contentType: string | null) {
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
