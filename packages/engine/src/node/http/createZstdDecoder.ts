import { Transform } from 'node:stream';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { Decompress } from 'fzstd';

/** The most that HTTP allows (RFC 9659). The library copies the window for every block, however small. */
const LARGEST_WINDOW = 8 * 1024 * 1024;
/** Holds no more than two frames: the library allocates a whole window for each, however short. */
const PIECE = 16;
const LONGEST_TURN_MS = 20;

/** Unpacks a stream that may end early, like those of `node:zlib`, which has no zstd before Node 22. */
export function createZstdDecoder(): Transform {
  let hasBegun = false;
  const decoder = new Decompress((block) => {
    // The library has no limit of its own. The field is private, so the version is pinned.
    if (Reflect.get(decoder, 's')?.e > LARGEST_WINDOW) throw new Error('its window is too large');
    if (block.length === 0) return;
    hasBegun = true;
    stream.push(block);
  });
  const fail = (error: unknown) => Object.assign(error as Error, { code: 'Z_DATA_ERROR' });
  let turn = performance.now();
  const unpack = async (packed: Uint8Array) => {
    for (let start = 0; start < packed.length && !stream.destroyed; start += PIECE) {
      decoder.push(packed.subarray(start, start + PIECE));
      if (performance.now() - turn < LONGEST_TURN_MS) continue;
      await nextTurn();
      turn = performance.now();
    }
  };
  const stream = new Transform({
    transform(packed: Buffer, _, done) {
      unpack(packed).then(
        () => done(),
        (error) => done(fail(error)),
      );
    },
    flush(done) {
      try {
        decoder.push(new Uint8Array(), true);
        done();
      } catch (error) {
        done(hasBegun ? null : fail(error));
      }
    },
  });
  return stream;
}
