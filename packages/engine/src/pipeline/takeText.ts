/// <reference lib="es2024.arraybuffer" />

const pieceSize = 8 * 1024 * 1024;
const wholeText = new TextDecoder();

/**
 * The UTF-8 text of a response's bytes, which must not be used afterwards. Memory that can shrink, as that of large
 * responses can, is given back piece by piece while it is read, so that the body never stands there twice.
 */
export function takeText(bytes: Uint8Array): string {
  const { buffer } = bytes;
  const shrinks = buffer instanceof ArrayBuffer && buffer.resizable && bytes.length === buffer.byteLength;
  if (!shrinks) return wholeText.decode(bytes);
  // A mark at the start is dropped, as the decoder does, but the same character further on is text.
  const decoder = new TextDecoder('utf-8', { ignoreBOM: true });
  let text = '';
  for (let end = bytes.length; end > 0; ) {
    const start = characterStart(bytes, end - pieceSize);
    const piece = new Uint8Array(buffer, start, end - start);
    text = (start === 0 ? wholeText : decoder).decode(piece) + text;
    buffer.resize(start);
    end = start;
  }
  return text;
}

/** The first byte of the character that the place lies in. */
function characterStart(bytes: Uint8Array, place: number): number {
  let start = Math.max(0, place);
  while (start > 0 && ((bytes[start] ?? 0) & 0xc0) === 0x80 && place - start < 3) start--;
  return start;
}
