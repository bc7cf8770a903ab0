import type { IncomingMessage } from 'node:http';
import { get } from 'node:https';

/** The body of an HTTPS address; redirects are followed, but never to another scheme. */
export async function fetchHttps(
  address: string | URL,
  headers: Record<string, string> = {},
  redirects = 5,
): Promise<Buffer> {
  const url = new URL(address);
  if (url.protocol !== 'https:') throw new Error(`Only HTTPS addresses are fetched, not ${url.href}`);
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = get(
      url,
      { headers: { 'User-Agent': 'pelmor-runner', ...headers }, timeout: 30_000 },
      resolve,
    );
    request.on('timeout', () => request.destroy(new Error(`${url.host} doesn't answer`)));
    request.on('error', reject);
  });
  const status = response.statusCode ?? 0;
  const { location } = response.headers;
  if (status >= 300 && status < 400 && location) {
    response.resume();
    if (redirects === 0) throw new Error('Too many redirects');
    return fetchHttps(new URL(location, url), headers, redirects - 1);
  }
  if (status >= 400) {
    response.resume();
    throw new Error(`HTTP ${status} for ${url.href}`);
  }
  return Buffer.concat(await response.toArray());
}
