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

function countTrailingPartialUtf8(bytes: Uint8Array): number {
  for (let fromEnd = 1; fromEnd <= Math.min(4, bytes.length); fromEnd += 1) {
    const byte = bytes[bytes.length - fromEnd] ?? 0;
    if ((byte & 0b1100_0000) === 0b1000_0000) continue;
    const length =
      byte >= 0b1111_1000
        ? 1
        : byte >= 0b1111_0000
          ? 4
          : byte >= 0b1110_0000
            ? 3
            : byte >= 0b1100_0000
              ? 2
              : 1;
    return length > fromEnd ? fromEnd : 0;
  }
  return 0;
}

function countTrailingPartialUtf16(bytes: Uint8Array, encoding: Utf16): number {
  const odd = bytes.length % 2;
  const high = bytes[bytes.length - odd - (encoding === 'utf-16le' ? 1 : 2)] ?? 0;
  return odd + ((high & 0xfc) === 0xd8 ? 2 : 0);
}

/** How many bytes at the end begin a character whose rest is still to come. */
export const countTrailingPartial = (bytes: Uint8Array, encoding: Utf16 | 'utf-8'): number =>
  encoding === 'utf-8' ? countTrailingPartialUtf8(bytes) : countTrailingPartialUtf16(bytes, encoding);
