import { execFile } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { build } from 'esbuild';
import { largeSize, sendLargeAnswer } from './testing/sendLargeAnswer';

const run = promisify(execFile);
const rounds = 5;

/** Whole programs side by side, start-up included; the quickest of some rounds counts. */
export default async function measureExecutor() {
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-bench-'));
  const server = createServer(async (request, response) => {
    if (request.url === '/large') await sendLargeAnswer(response);
    else response.end('{"ok":true}');
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  try {
    const bare = join(import.meta.dirname, 'testing/bareProgram.mjs');
    const sending = join(folder, 'sendingProgram.mjs');
    await build({
      entryPoints: [join(import.meta.dirname, 'testing/sendingProgram.ts')],
      outdir: folder,
      outExtension: { '.js': '.mjs' },
      bundle: true,
      splitting: true,
      format: 'esm',
      platform: 'node',
      banner: {
        js: "import{createRequire as _require}from'node:module';const require=_require(import.meta.url);",
      },
    });
    const time = async (program: string, times: number) => {
      const start = performance.now();
      await run('node', [program, url, String(times)]);
      return performance.now() - start;
    };
    const ratio = async (times: number) => {
      const quickest = { bare: Number.POSITIVE_INFINITY, sending: Number.POSITIVE_INFINITY };
      for (let round = 0; round < rounds; round++) {
        quickest.bare = Math.min(quickest.bare, await time(bare, times));
        quickest.sending = Math.min(quickest.sending, await time(sending, times));
      }
      return quickest.sending / quickest.bare;
    };
    const memory = async (path: string) => Number((await run('node', [sending, url + path, '1'])).stdout);
    const held = ((await memory('large')) - (await memory(''))) / largeSize;
    return [
      { what: 'one request, against a bare program', measured: await ratio(1), limit: 1.5, unit: 'times' },
      { what: '1,000 requests in turn, against it', measured: await ratio(1000), limit: 2, unit: 'times' },
      { what: 'memory for a response of 100 MB', measured: held, limit: 1.7, unit: 'times its size' },
    ];
  } finally {
    server.close();
    await rm(folder, { recursive: true, force: true });
  }
}
