import { Text } from '@codemirror/state';
import { decoderFor, isSlowToDraw, LONGEST_LINE } from '@pelmor/sdk';
import type { Indenter } from './Indenter';

const PIECE_SIZE = 128 * 1024;
/** From here on, all long lines are cut, and the text is kept only while it shows. */
export const LARGE_BODY = 1024 * 1024;
/** The editor lays out whole lines, so the parts of one that is cut are short. */
const PART_LENGTH = 1000;
const SLOW_PART_LENGTH = 250;
/** Indented, 50 MB of short values would take more memory than the page has. */
const MOST_LINES = 8_000_000;

export class TooManyLines extends Error {}

export interface TextPiece {
  text: Text;
  /** Where a line ends that goes on in the body, counted from the start of the whole text. */
  breaks: number[];
  isLast: boolean;
}

/** The text of a body, piece by piece. Joined with `append`, the pieces give the whole. */
export function* readText(
  bytes: Uint8Array,
  contentType: string | null,
  indenter?: Indenter,
): Generator<TextPiece> {
  const decoder = decoderFor(contentType, bytes);
  let [position, lineLength, partLength, lineCount, endedWithReturn] = [0, 0, 0, 0, false];
  for (let start = 0; start === 0 || start < bytes.length; start += PIECE_SIZE) {
    const isLast = start + PIECE_SIZE >= bytes.length;
    let piece = decoder.decode(bytes.subarray(start, start + PIECE_SIZE), { stream: !isLast });
    if (indenter) piece = indenter.push(piece) + (isLast ? indenter.end() : '');
    const whole = piece;
    if (endedWithReturn && piece.startsWith('\n')) piece = piece.slice(1);
    endedWithReturn = whole.endsWith('\r');

    let lines = piece.split(piece.includes('\r') ? /\r\n?|\n/ : '\n');
    const breaks: number[] = [];
    lines = lines.flatMap((line, index) => {
      // The first line goes on with the last of the piece before.
      const before = index === 0 ? lineLength : 0;
      const isLong = bytes.length > LARGE_BODY && before + line.length > LONGEST_LINE;
      if (isSlowToDraw(line)) partLength = SLOW_PART_LENGTH;
      else if (index > 0 || !partLength) partLength = isLong ? PART_LENGTH : 0;
      if (!partLength) {
        position += line.length + 1;
        return line;
      }
      const parts = cut(line, partLength, before);
      for (const part of parts) {
        position += part.length + 1;
        breaks.push(position - 1);
      }
      breaks.pop();
      return parts;
    });
    position -= 1;
    lineLength = (lines.length === 1 ? lineLength : 0) + (lines.at(-1)?.length ?? 0);
    lineCount += lines.length;
    if (lineCount > MOST_LINES) throw new TooManyLines();
    yield { text: Text.of(lines), breaks, isLast };
  }
}

/** `before` is the length of what the first part continues. */
function cut(line: string, partLength: number, before: number): string[] {
  const parts: string[] = [];
  let start = 0;
  for (let end = Math.max(0, partLength - before); end < line.length; end += partLength) {
    // Where JSON begins its next key or text, if that is near, so that its colours hold; never inside a character.
    const near = Math.max(start, end - partLength / 2);
    const comma = line.slice(near, end).lastIndexOf(',"');
    if (comma >= 0) end = near + comma + 1;
    else if ((line.codePointAt(end - 1) ?? 0) > 0xffff) end -= 1;
    parts.push(line.slice(start, end));
    start = end;
  }
  return [...parts, line.slice(start)];
}
