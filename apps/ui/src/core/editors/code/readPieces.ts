import { bridge } from '../../bridge';

const PIECE_BYTES = 512 * 1024;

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
    const text = held + content;
    held = !done && text.endsWith('\r') ? '\r' : '';
    const progress = totalSize === 0 ? 100 : Math.min(100, Math.round((nextOffset / totalSize) * 100));
    yield { text: held ? text.slice(0, -1) : text, progress, notUtf8 };
    if (done) return;
    offset = nextOffset;
  }
}
