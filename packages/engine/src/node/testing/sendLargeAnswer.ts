import type { ServerResponse } from 'node:http';

export const largeSize = 100 * 1024 * 1024;
const piece = Buffer.alloc(256 * 1024, 'a');

/** Answers with 100 MB, and without a length, as large answers mostly come. */
export async function sendLargeAnswer(response: ServerResponse): Promise<void> {
  for (let sent = 0; sent < largeSize; sent += piece.length)
    if (!response.write(piece)) await new Promise((drained) => response.once('drain', drained));
  response.end();
}
