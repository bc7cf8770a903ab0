/// <reference lib="es2024.arraybuffer" />

const slabSize = 8 * 1024 * 1024;

/**
 * Joins a stream of unknown length. What has been copied is given back at once instead of at the next
 * garbage collection, so that a large response never stands in memory twice.
 */
export async function collectBytes(stream: AsyncIterable<Uint8Array>): Promise<Uint8Array> {
  const slabs: ArrayBuffer[] = [];
  let pieces: Uint8Array[] = [];
  let size = 0;
  let total = 0;
  for await (const piece of stream) {
    pieces.push(piece);
    size += piece.length;
    total += piece.length;
    if (size < slabSize) continue;
    const slab = new ArrayBuffer(size, { maxByteLength: size });
    copyInto(new Uint8Array(slab), pieces);
    slabs.push(slab);
    pieces = [];
    size = 0;
  }
  if (slabs.length === 0) return Buffer.concat(pieces);
  const bytes = Buffer.allocUnsafeSlow(total);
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
