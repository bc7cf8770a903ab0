import type { IncomingMessage } from 'node:http';
import { pipeline, type Readable, Transform } from 'node:stream';
import { readContentEncodings, unknownEncoding } from '../../request/contentEncodings';

/** Nobody packs a body more often, and each layer takes memory. */
const MOST_ENCODINGS = 5;

/** The body as the server meant it, unpacked from the encodings that it named. */
export async function decodeContent(response: IncomingMessage): Promise<Readable> {
  const named = response.headers['content-encoding'];
  const encodings = readContentEncodings(named);
  if (encodings.length === 0 || encodings.length > MOST_ENCODINGS || unknownEncoding(named)) return response;
  const zlib = await import('node:zlib');
  // Servers end a stream early, or mark an empty body as packed; what has arrived still counts.
  const { Z_SYNC_FLUSH, BROTLI_OPERATION_FLUSH } = zlib.constants;
  const flush = { flush: Z_SYNC_FLUSH, finishFlush: Z_SYNC_FLUSH };
  const brotliFlush = { flush: BROTLI_OPERATION_FLUSH, finishFlush: BROTLI_OPERATION_FLUSH };
  const decoders: Record<string, () => Transform> = {
    gzip: () => zlib.createGunzip(flush),
    'x-gzip': () => zlib.createGunzip(flush),
    deflate: () =>
      inflateEither((isBare) => (isBare ? zlib.createInflateRaw(flush) : zlib.createInflate(flush))),
    br: () => zlib.createBrotliDecompress(brotliFlush),
    ...(encodings.includes('zstd') && { zstd: (await import('./createZstdDecoder')).createZstdDecoder }),
  };
  const stages = encodings.reverse().flatMap((name) => decoders[name]?.() ?? []);
  const last = stages.at(-1);
  if (!last) return response;
  pipeline([response, ...stages], () => {});
  return last;
}

/** "deflate" means a stream with a header, which many servers leave out. The first byte tells. */
function inflateEither(createDecoder: (isBare: boolean) => Transform): Transform {
  let decoder: Transform | undefined;
  return new Transform({
    transform(piece: Buffer, encoding, done) {
      if (!decoder) {
        decoder = createDecoder(((piece[0] ?? 8) & 0x0f) !== 8);
        decoder.on('data', (data) => this.push(data));
        decoder.on('error', (error) => this.destroy(error));
      }
      decoder.write(piece, encoding, () => done());
    },
    flush(done) {
      // It ends by itself where more follows than it needs.
      if (!decoder || decoder.readableEnded) done();
      else decoder.once('end', done).end();
    },
  });
}
