import type { IncomingMessage } from 'node:http';
import { pipeline, type Transform } from 'node:stream';

/** The body as the server meant it, unpacked from the encodings that it named. */
export async function decodeContent(response: IncomingMessage): Promise<AsyncIterable<Uint8Array>> {
  const encodings = (response.headers['content-encoding'] ?? '')
    .split(',')
    .map((name) => name.trim().toLowerCase())
    .filter((name) => name !== '' && name !== 'identity');
  if (encodings.length === 0) return response;
  const zlib = await import('node:zlib');
  // Servers end a stream early, or mark an empty body as packed; what has arrived still counts.
  const { Z_SYNC_FLUSH, BROTLI_OPERATION_FLUSH } = zlib.constants;
  const flush = { flush: Z_SYNC_FLUSH, finishFlush: Z_SYNC_FLUSH };
  const brotliFlush = { flush: BROTLI_OPERATION_FLUSH, finishFlush: BROTLI_OPERATION_FLUSH };
  const decoders: Record<string, () => Transform> = {
    gzip: () => zlib.createGunzip(flush),
    'x-gzip': () => zlib.createGunzip(flush),
    deflate: () => zlib.createInflate(flush),
    br: () => zlib.createBrotliDecompress(brotliFlush),
  };
  const steps = encodings.reverse().map((name) => decoders[name]);
  // An encoding that nobody here can read is shown as it came.
  if (!steps.every((step) => step !== undefined)) return response;
  const stages = steps.map((step) => step());
  pipeline([response, ...stages], () => {});
  return stages.at(-1) ?? response;
}
