// The client for what Pelmor fetches for itself: the plugin registry, releases and updates. The user's requests don't pass here.
import { createWriteStream } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { get } from 'node:https';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { limitSize, MOST_BYTES_OF_ANSWER } from '../http/limitSize';

export interface HttpsOptions {
  headers?: Record<string, string>;
  /** How many are followed; five unless given. */
  redirects?: number;
  /** For how long nothing may arrive; 30 seconds unless given. */
  idleMs?: number;
  /** A longer body fails; 100 MB unless given, and 2 GB for a file. */
  mostBytes?: number;
  /** For how long a body may arrive, however little of it; 2 minutes unless given. */
  mostMs?: number;
}

/** The server answered, but not with the file. A redirect that wasn't followed is one too. */
export class HttpStatusError extends Error {
  constructor(
    message: string,
    readonly status: number,
    readonly body = '',
  ) {
    super(message);
  }
}

/** Silence fails with "timeout", also in the middle of a body. */
function send(url: URL, { headers, idleMs = 30_000 }: HttpsOptions): Promise<IncomingMessage> {
  if (url.protocol !== 'https:') throw new Error(`Only HTTPS addresses are fetched, not ${url.href}`);
  return new Promise((resolve, reject) => {
    let response: IncomingMessage | undefined;
    const request = get(url, { headers, timeout: idleMs, agent: false }, (answer) => {
      response = answer;
      resolve(answer);
    });
    request.on('timeout', () =>
      (response ?? request).destroy(Object.assign(new Error('timeout'), { code: 'ETIMEDOUT' })),
    );
    request.on('error', (error) => {
      // Node would take a body without a length for a whole one.
      if (response && !response.complete) response.destroy(error);
      reject(error);
    });
  });
}

async function readBody(
  response: IncomingMessage,
  { mostBytes = MOST_BYTES_OF_ANSWER, mostMs = 120_000 }: HttpsOptions,
): Promise<Buffer> {
  const checkSize = limitSize(mostBytes);
  const end = performance.now() + mostMs;
  const pieces: Buffer[] = [];
  for await (const piece of response) {
    checkSize(piece);
    if (performance.now() > end) throw new Error(`the response has no end after ${mostMs / 1000} seconds`);
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

async function open(address: string, options: HttpsOptions): Promise<IncomingMessage> {
  let url = new URL(address);
  for (let left = options.redirects ?? 5; ; left--) {
    const response = await send(url, options);
    const status = response.statusCode ?? 0;
    if (status === 200) return response;
    const { location } = response.headers;
    if (status < 300 || status >= 400 || !location) {
      // Named by the first address: one that a redirect gave may carry a token.
      throw new HttpStatusError(
        `HTTP ${status} for ${address}`,
        status,
        await readBody(response, options).then(String, () => ''),
      );
    }
    response.destroy();
    if (left === 0) throw new HttpStatusError('Too many redirects', status);
    url = new URL(location, url);
  }
}

/** The body of an HTTPS address; redirects are followed, but never to another scheme. A cut body fails. */
export const fetchHttps = async (address: string, options: HttpsOptions = {}): Promise<Buffer> =>
  readBody(await open(address, options), options);

/** Keeps what a server answered, and says of any other failure which download it broke. */
export const downloadFailure = (address: string, failure: unknown): Error =>
  failure instanceof HttpStatusError
    ? failure
    : new Error(`Network error downloading ${address}: ${(failure as Error).message}`, { cause: failure });

export interface DownloadOptions extends HttpsOptions {
  /** `total` is 0 when the server doesn't tell. */
  onProgress?: (transferred: number, total: number) => void;
}

/** Streams a body into a file, which appears only once it is whole. Gives its SHA-256 in hexadecimal. */
export async function downloadToFile(
  address: string,
  path: string,
  options: DownloadOptions = {},
): Promise<string> {
  const hash = (await import('node:crypto')).createHash('sha256');
  let networkFailure: Error | undefined;
  async function* receive() {
    try {
      const response = await open(address, options);
      const total = Number(response.headers['content-length']) || 0;
      const checkSize = limitSize(options.mostBytes ?? 2e9);
      let transferred = 0;
      for await (const piece of response) {
        checkSize(piece);
        hash.update(piece);
        transferred += piece.length;
        options.onProgress?.(transferred, total);
        yield piece;
      }
    } catch (failure) {
      networkFailure = downloadFailure(address, failure);
      throw failure;
    }
  }
  const partial = `${path}.${crypto.randomUUID()}.part`;
  try {
    await mkdir(dirname(path), { recursive: true });
    await pipeline(receive, createWriteStream(partial, { flags: 'wx' }));
    await rename(partial, path);
    return hash.digest('hex');
  } catch (failure) {
    await rm(partial, { force: true }).catch(() => {});
    throw networkFailure ?? new Error(`File error saving ${address}: ${(failure as Error).message}`);
  }
}
