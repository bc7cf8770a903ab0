import { bridge } from '../../bridge';

const PIECE_BYTES = 512 * 1024;
/** A page holds a text several times over, and ends when its memory does. */
const MOST_BYTES = 200 * 1024 * 1024;
const inMegabytes = (bytes: number): string => `${Math.round(bytes / 1024 / 1024).toLocaleString('en')} MB`;

export class FileTooLargeError extends Error {
  constructor(size: number) {
    super(`This file has ${inMegabytes(size)}. At most ${inMegabytes(MOST_BYTES)} can be shown.`);
  }
}

export interface FilePiece {
  text: string;
  /** Percent of the file that has been read. */
  progress: number;
  notUtf8: boolean;
}

/** A file's text in pieces, none of which ends inside a character or a line break. */
export async function* readPieces(path: string): AsyncGenerator<FilePiece> {
  let held = '';
  for (let offset = 0; ; ) {
    const piece = await bridge.files.readChunk(path, offset, PIECE_BYTES);
    const { content, done, nextOffset = offset, totalSize = nextOffset, notUtf8 = false } = piece;
    if (totalSize > MOST_BYTES) throw new FileTooLargeError(totalSize);
    const text = held + content;
    held = !done && text.endsWith('\r') ? '\r' : '';
    const progress = totalSize === 0 ? 100 : Math.min(100, Math.round((nextOffset / totalSize) * 100));
    yield { text: held ? text.slice(0, -1) : text, progress, notUtf8 };
    if (done) return;
    offset = nextOffset;
  }
}
