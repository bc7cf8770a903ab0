/**
 * Sorts a body by its declared media type first and looks at the bytes only where the type settles
 * nothing. An empty body is `none` whatever its type says.
 */
export type BodyKind = 'none' | 'json' | 'xml' | 'html' | 'text' | 'image' | 'pdf' | 'binary';

/** Enough to tell text from other data. */
const SAMPLE_SIZE = 256 * 1024;

export const mediaTypeOf = (contentType: string | null | undefined): string =>
  String(contentType ?? '')
    .replace(/;.*/s, '')
    .trim()
    .toLowerCase();

export function bodyKindOf(bytes: Uint8Array, contentType: string | null | undefined): BodyKind {
  const type = mediaTypeOf(contentType);
  if (bytes.length === 0) return 'none';
  // Before XML, which an SVG is too.
  if (type.startsWith('image/')) return 'image';
  if (type === 'application/pdf') return 'pdf';
  if (type === 'text/html' || type === 'application/xhtml+xml') return 'html';
  if (/[/+]json$/.test(type)) return 'json';
  if (/[/+]xml$/.test(type)) return 'xml';
  return type.startsWith('text/') || isUtf8Text(bytes) ? 'text' : 'binary';
}

function isUtf8Text(bytes: Uint8Array): boolean {
  try {
    // A sample cut at its limit may end inside a character. With `stream`, the decoder waits for
    // the rest instead of throwing, as `fatal` would otherwise make it.
    const stream = bytes.length > SAMPLE_SIZE;
    return !new TextDecoder('utf-8', { fatal: true })
      .decode(bytes.subarray(0, SAMPLE_SIZE), { stream })
      .includes('\0');
  } catch {
    return false;
  }
}
