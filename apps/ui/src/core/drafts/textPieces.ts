import type { TextPiece } from '@pelmor/contract';

export const PIECE_LENGTH = 512 * 1024;

/** Long texts go to the core in pieces, so that none holds up the page. */
export function* textPieces(text: string): Generator<TextPiece & { text: string }> {
  let start = 0;
  do {
    let end = Math.min(start + PIECE_LENGTH, text.length);
    // A character of two halves stays whole.
    if (end < text.length && /[\ud800-\udbff]/.test(text.charAt(end - 1))) end -= 1;
    yield { text: text.slice(start, end), isFirst: start === 0, isLast: end === text.length };
    start = end;
  } while (start < text.length);
}
