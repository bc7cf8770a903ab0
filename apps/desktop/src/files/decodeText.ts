import type { FileHandle } from 'node:fs/promises';

type Utf16 = 'utf-16le' | 'utf-16be';

/** Some editors write their texts in UTF-16; its byte-order mark tells, for the zeros in it look like no text. */
export function utf16Of([first, second, third, fourth]: Uint8Array): Utf16 | null {
  if (first === 0xfe && second === 0xff) return 'utf-16be';
  const isUtf32 = third === 0 && fourth === 0;
  return first === 0xff && second === 0xfe && !isUtf32 ? 'utf-16le' : null;
}

export async function encodingOf(file: FileHandle): Promise<Utf16 | 'utf-8'> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(4), 0, 4, 0);
  return utf16Of(buffer.subarray(0, bytesRead)) ?? 'utf-8';
}

export function decodeText(bytes: Buffer): string {
  const encoding = utf16Of(bytes);
  return encoding ? new TextDecoder(encoding).decode(bytes) : bytes.toString('utf8');
}

/** How many bytes at the end begin a character whose rest is still to come. */
export function countTrailingPartialUtf16(bytes: Uint8Array, encoding: Utf16): number {
  const odd = bytes.length % 2;
  const high = bytes[bytes.length - odd - (encoding === 'utf-16le' ? 1 : 2)] ?? 0;
  return odd + ((high & 0xfc) === 0xd8 ? 2 : 0);
}
