/// <reference lib="es2024.arraybuffer" />
import type { Readable } from 'node:stream';
import { limitSize } from './limitSize';

const slabSize = 8 * 1024 * 1024;
/** More than this reaches no page. */
const largestBody = 2 ** 31;

/**
 * Joins a stream of unknown length. What has been copied is given back at once instead of at the next
 * garbage collection, so that a large response never stands in memory twice.
 */
export async function collectBytes(
  stream: Readable,
  onPiece: () => void,
  mostBytes = largestBody,
): Promise<Uint8Array> {
  const checkSize = limitSize(mostBytes);
  const slabs: ArrayBuffer[] = [];
  let pieces: Uint8Array[] = [];
  let size = 0;
  const packPieces = () => {
    const slab = new ArrayBuffer(size, { maxByteLength: size });
    copyInto(new Uint8Array(slab), pieces);
    slabs.push(slab);
    pieces = [];
    size = 0;
  };
  // Events and not an iteration: for the many small responses of a run that takes a fraction of the time.
  await new Promise<void>((resolve, reject) => {
    stream.on('data', (piece: Uint8Array) => {
      onPiece();
      pieces.push(piece);
      size += piece.length;
      try {
        checkSize(piece);
        if (size >= slabSize) packPieces();
      } catch (error) {
        stream.destroy(error as Error);
      }
    });
    stream.once('end', resolve);
    stream.once('error', reject);
    stream.once('close', () => {
      if (!stream.readableEnded) reject(new Error('the connection ended inside the response'));
    });
  }).catch((failure) => {
    for (const slab of slabs) slab.resize(0);
    throw failure;
  });
  if (slabs.length === 0) return Buffer.concat(pieces);

  // This memory can shrink, too, for whoever turns it into text.
  const total = slabs.reduce((sum, slab) => sum + slab.byteLength, size);
  const bytes = new Uint8Array(new ArrayBuffer(total, { maxByteLength: total }));
  let end = 0;
  for (const slab of slabs) {
    bytes.set(new Uint8Array(slab), end);
    end += slab.byteLength;
    slab.resize(0);
  }
  copyInto(bytes.subarray(end), pieces);
  return bytes;
}

function copyInto(target: Uint8Array, pieces: readonly Uint8Array[]): void {
  let end = 0;
  for (const piece of pieces) {
    target.set(piece, end);
    end += piece.length;
  }
}
