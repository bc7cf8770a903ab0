import { setImmediate as nextTurn } from 'node:timers/promises';

/** Of what Pelmor reads for itself. A response that the user asked for may be larger. */
export const MOST_BYTES_OF_ANSWER = 100_000_000;

/** Once it is parsed, JSON of many small values takes fifty times its length. */
const MOST_BYTES_OF_JSON = 20_000_000;
const TURN_SIZE = 8 * 1024;

const sizeText = (bytes: number) => (bytes < 1e9 ? `${bytes / 1e6} MB` : `${Math.floor(bytes / 1e9)} GB`);

/** Throws once the pieces that it was given are longer together: an answer without end would fill the memory. */
export function limitSize(mostBytes: number): (piece: Uint8Array) => void {
  let size = 0;
  return ({ length }) => {
    size += length;
    if (size > mostBytes) throw new Error(`the response is larger than ${sizeText(mostBytes)}`);
  };
}

/** `fetch` for JSON and event streams. All answers that one such function fetches have the limit together. */
export function limitedFetch(
  onTooLong?: (reason: Error) => void,
): (address: string | URL, init?: RequestInit) => Promise<Response> {
  const check = limitSize(MOST_BYTES_OF_JSON);
  const limit = () =>
    new TransformStream<Uint8Array, Uint8Array>({
      async transform(piece, controller) {
        try {
          check(piece);
        } catch (failure) {
          onTooLong?.(failure as Error);
          throw failure;
        }
        // What reads thousands of small events would let nothing else run until the last one.
        for (let start = 0; start < piece.length; start += TURN_SIZE) {
          controller.enqueue(piece.subarray(start, start + TURN_SIZE));
          await nextTurn();
        }
      },
    });
  return async (address, init) => {
    const response = await fetch(address, init);
    const { body, headers, status, statusText } = response;
    if (!body) return response;
    // No Response can be made with a higher status, though a server may send one.
    return new Response(body.pipeThrough(limit()), { headers, status: Math.min(status, 599), statusText });
  };
}
