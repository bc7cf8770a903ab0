const READABLE = ['gzip', 'x-gzip', 'deflate', 'br', 'zstd'];

/** What a `Content-Encoding` header says that a body is packed with, the first packing first. */
export const readContentEncodings = (header: string | null | undefined): string[] =>
  (header ?? '')
    .split(',')
    .map((name) => name.trim().toLowerCase())
    .filter((name) => name !== '' && name !== 'identity');

/** A packing that nobody here can undo, so that the body is shown as it came. */
export const unknownEncoding = (header: string | null | undefined): string | undefined =>
  readContentEncodings(header).find((name) => !READABLE.includes(name));
