import { Text } from '@codemirror/state';
import { decoderFor, holdsSlowWord } from '@pelmor/sdk';
import type { Indenter } from './Indenter';

const PIECE_SIZE = 128 * 1024;
/** From here on, all long lines are cut, and the text is kept only while it shows. */
export const LARGE_BODY = 1024 * 1024;
/** The editor stalls on a line of many megabytes. */
const LONGEST_LINE = 20_000;
/** It lays out whole lines, so the parts of one that is cut are short. */
const PART_LENGTH = 1000;
/** Indented, 50 MB of short values would take more memory than the page has. */
const MOST_LINES = 8_000_000;

export class TooManyLines extends Error {}

export interface TextPiece {
  text: Text;
  /** A line in it is broken where the body has no break. */
  isCut: boolean;
  isLast: boolean;
}

/** The text of a body, piece by piece. Joined with `append`, the pieces give the whole. */
export function* readText(
  bytes: Uint8Array,
  contentType: string | null,
  indenter?: Indenter,
): Generator<TextPiece> {
  const decoder = decoderFor(contentType, bytes);
  let [lineLength, lineCount, endedWithReturn, isCutting] = [0, 0, false, false];
  for (let start = 0; start === 0 || start < bytes.length; start += PIECE_SIZE) {
    const isLast = start + PIECE_SIZE >= bytes.length;
    let piece = decoder.decode(bytes.subarray(start, start + PIECE_SIZE), { stream: !isLast });
    if (indenter) piece = indenter.push(piece) + (isLast ? indenter.end() : '');
    const whole = piece;
    if (endedWithReturn && piece.startsWith('\n')) piece = piece.slice(1);
    endedWithReturn = whole.endsWith('\r');

    let lines = piece.split(piece.includes('\r') ? /\r\n?|\n/ : '\n');
    const uncut = lines.length;
    if (bytes.length > LARGE_BODY || isCutting || (piece.length > LONGEST_LINE && holdsSlowWord(piece))) {
      // The first line goes on with the last of the piece before.
      const isLong = (line: string, index: number) =>
        index === 0 ? isCutting || lineLength + line.length > LONGEST_LINE : line.length > LONGEST_LINE;
      const endsLong = isLong(lines.at(-1) ?? '', lines.length - 1);
      if (lines.some(isLong))
        lines = lines.flatMap((line, index) =>
          isLong(line, index) ? cut(line, index === 0 ? lineLength : 0) : line,
        );
      isCutting = endsLong;
    }
    lineLength = (lines.length === 1 ? lineLength : 0) + (lines.at(-1)?.length ?? 0);
    lineCount += lines.length;
    if (lineCount > MOST_LINES) throw new TooManyLines();
    yield { text: Text.of(lines), isCut: lines.length > uncut, isLast };
  }
}

/** `before` is the length of what the first part continues. */
function cut(line: string, before: number): string[] {
  const parts: string[] = [];
  let start = 0;
  for (let end = Math.max(0, PART_LENGTH - before); end < line.length; end += PART_LENGTH) {
    // Where JSON begins its next key or text, if that is near, so that its colours hold; never inside a character.
    const comma = line.slice(Math.max(start, end - 500), end).lastIndexOf(',"');
    if (comma >= 0) end = Math.max(start, end - 500) + comma + 1;
    else if ((line.codePointAt(end - 1) ?? 0) > 0xffff) end -= 1;
    parts.push(line.slice(start, end));
    start = end;
  }
  return [...parts, line.slice(start)];
}
