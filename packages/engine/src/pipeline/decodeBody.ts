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
  const decoder = decoderFor(contentType, bytes);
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
  return body instanceof Uint8Array ? decodeWhole(body, decoderFor(contentType, body)) : body;
}

/** As a stream, since in a single step Node reads windows-1252 as Latin-1, which has no "€". */
const decodeWhole = (bytes: Uint8Array, decoder: ReturnType<typeof decoderFor>): string =>
  decoder.decode(bytes, { stream: true }) + decoder.decode();

/** For the encoding that the text's first bytes mark, its type names or its markup declares, else for UTF-8. */
export function decoderFor(contentType: string | null, text?: Uint8Array) {
  const named = /;\s*charset\s*=\s*["']?([^"';\s]+)/i.exec(contentType ?? '')?.[1];
  try {
    return new TextDecoder(text ? (markedEncoding(text) ?? named ?? declaredEncoding(text)) : named);
  } catch {
    // A name that nobody knows.
    return new TextDecoder();
  }
}

function markedEncoding([first, second]: Uint8Array): string | undefined {
  if (first === 0xfe && second === 0xff) return 'utf-16be';
  return first === 0xff && second === 0xfe ? 'utf-16le' : undefined;
}

/** What must stand at the beginning of XML and HTML; browsers look as far. */
const DECLARATION_SIZE = 1024;
const DECLARATIONS = [
  /^<\?xml\s[^>]*?\bencoding\s*=\s*["']([\w.:-]+)/,
  /^<(?:.*?<)?meta\s[^>]*?\bcharset\s*=\s*["']?([\w.:-]+)/is,
];

function declaredEncoding(text: Uint8Array): string | undefined {
  const start = new TextDecoder('latin1').decode(text.subarray(0, DECLARATION_SIZE)).trimStart();
  const name = DECLARATIONS.map((declaration) => declaration.exec(start)?.[1]).find(Boolean);
  // It could not have been read here if it were true.
  return /^utf-?16/i.test(name ?? '') ? undefined : name;
}

export const headerValueOf = (headers: readonly HeaderEntry[], name: string): string | null =>
  headers.find(({ key }) => key.toLowerCase() === name)?.value ?? null;

export const contentTypeOf = (headers: readonly HeaderEntry[]): string | null =>
  headerValueOf(headers, 'content-type');
