import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';

const PATH = '/shell/bytes/';
/** A page fetches at once, or has lost interest. */
const KEPT_MS = 30_000;

/**
 * Large data on its way to a page. Every program on this machine can reach the server, and the data is private: an
 * address can't be guessed and is good for one use.
 */
export class OfferedBytes<Owner> {
  private readonly offers = new Map<string, { owner: Owner; bytes: Uint8Array; expiry: NodeJS.Timeout }>();

  offer(owner: Owner, bytes: Uint8Array): string {
    const path = PATH + randomBytes(32).toString('hex');
    this.offers.set(path, { owner, bytes, expiry: setTimeout(() => this.take(path), KEPT_MS).unref() });
    return path;
  }

  withdraw(owner: Owner): void {
    for (const [path, offer] of this.offers) if (offer.owner === owner) this.take(path);
  }

  /** False for a request that asks for something else. */
  serve({ url = '' }: IncomingMessage, response: ServerResponse): boolean {
    if (!url.startsWith(PATH)) return false;
    const bytes = this.take(url);
    if (!bytes) response.writeHead(404).end();
    else {
      response.writeHead(200, {
        'Content-Type': 'application/octet-stream',
        'Content-Length': bytes.length,
        // The browser's cache would keep a copy on disk.
        'Cache-Control': 'no-store',
      });
      response.end(bytes);
    }
    return true;
  }

  private take(path: string): Uint8Array | undefined {
    const offer = this.offers.get(path);
    clearTimeout(offer?.expiry);
    this.offers.delete(path);
    return offer?.bytes;
  }
}
