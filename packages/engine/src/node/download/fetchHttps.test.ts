/*
 * Runs the HTTPS client against a local server whose path selects how it behaves: redirect,
 * answer, break off or fall silent. Failures are tried through both `fetchHttps` and
 * `downloadToFile`, since they share the redirect handling but read the body separately. The
 * limits are lowered by options so that the tests needn't wait for the defaults.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { digestOf } from '../files/digestOf';
import { recordingServer } from '../testing/recordingServer';
import { selfSignedCertificate } from '../testing/selfSignedCertificate';
import { temporaryProject } from '../testing/temporaryProject';
import { downloadToFile, fetchHttps } from './fetchHttps';

afterEach(() => vi.unstubAllEnvs());

/**
 * One byte per character, so its length can be compared with byte counts.
 */
const BODY = 'x'.repeat(300_000);

async function startServer(): Promise<string> {
  const { host } = await recordingServer(
    ({ target }, response) => {
      // A number is the count of redirects still to come: `/2` leads to `/1`, then to `/0`, which
      // sends the body. A word gives NaN, which fails both comparisons and falls through to the
      // named paths.
      const hops = Number(target.slice(1));
      if (hops > 0) response.writeHead(302, { Location: `/${hops - 1}` }).end();
      else if (hops === 0) response.end(BODY);
      else if (target === '/plain') response.writeHead(302, { Location: 'http://127.0.0.1/' }).end();
      else if (target === '/long') response.writeHead(500).write(BODY);
      else if (target === '/missing') response.writeHead(404).end();
      else if (target === '/reset')
        response
          .writeHead(200, { Connection: 'close', 'Transfer-Encoding': 'identity' })
          // Only the connection below the encrypted one can be reset.
          .write('half', () =>
            setTimeout(() => Reflect.get(response.socket ?? {}, '_parent').resetAndDestroy(), 20),
          );
      else if (target !== '/silent')
        response
          .writeHead(200, { 'Content-Length': 9 })
          .write('half', () => target === '/cut' && response.destroy());
    },
    await selfSignedCertificate(),
  );
  // Node would refuse the self-signed certificate. The setting holds for the process until
  // `afterEach` restores it.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  return `https://${host}`;
}

// `/6` needs one redirect more than the default of five. `/silent` never answers, while `/stalled`
// sends 4 of the 9 bytes it announced and then waits, so the timeout is tried before and within a
// body.
test.each([
  ['/6', 'Too many redirects'],
  ['/plain', 'Only HTTPS addresses'],
  ['/missing', 'HTTP 404 for https://'],
  ['/cut', 'aborted'],
  ['/reset', 'ECONNRESET'],
  ['/silent', 'timeout'],
  ['/stalled', 'timeout'],
])('%s fails with "%s" and leaves no file', async (path, reason) => {
  const address = (await startServer()) + path;
  const { root } = await temporaryProject({});
  const options = reason === 'timeout' ? { idleMs: 200 } : {};
  await expect(fetchHttps(address, options)).rejects.toThrow(reason);
  await expect(downloadToFile(address, join(root, 'file'), options)).rejects.toThrow(reason);
  // Empty also means that no `.part` file was left behind.
  expect(await readdir(root)).toEqual([]);
});

test('an answer that comes in drops has a limit of time', async () => {
  const { host } = await recordingServer(
    (_request, response) => {
      // A byte every 20 ms keeps the connection from ever being idle, so only the limit on the
      // whole body can end this.
      const drops = setInterval(() => response.write(' '), 20);
      response.on('close', () => clearInterval(drops));
    },
    await selfSignedCertificate(),
  );
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  await expect(fetchHttps(`https://${host}`, { mostMs: 100 })).rejects.toThrow('no end after 0.1 seconds');
});

// `/long` never ends its error body. Reading that stops at the size limit, and the status is still
// reported, without the body.
test.each(['/0', '/long'])('an answer of %s that is too long is not read to its end', async (path) => {
  const address = (await startServer()) + path;
  const file = join((await temporaryProject({})).root, 'file');
  const options = { mostBytes: 1000 };
  // Functions rather than promises, so that the second request starts only after the first has
  // failed as expected.
  for (const read of [() => fetchHttps(address, options), () => downloadToFile(address, file, options)])
    await expect(read()).rejects.toThrow(path === '/0' ? 'larger than 0.001 MB' : 'HTTP 500');
});

test('a download follows five redirects, and tells its progress and digest', async () => {
  // The folder `new` doesn't exist yet; the download has to create it.
  const path = join((await temporaryProject({})).root, 'new/file');
  const onProgress = vi.fn();
  expect(await downloadToFile(`${await startServer()}/5`, path, { onProgress })).toBe(await digestOf(BODY));
  expect(await readFile(path, 'utf8')).toBe(BODY);
  // The total is known because Node sends a Content-Length when the whole body is passed to `end`.
  expect(onProgress).toHaveBeenLastCalledWith(BODY.length, BODY.length);
});
