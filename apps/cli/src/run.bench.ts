import { execFile } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { largeSize, sendLargeAnswer } from '@pelmor/engine/node/testing/sendLargeAnswer';
import { build } from '../build.mjs';

const run = promisify(execFile);
const workspace = join(import.meta.dirname, '../../..');
const rounds = 9;

/** Whole programs side by side, start-up included; the quickest of some rounds counts. */
export default async function measureRun() {
  await build();
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-bench-'));
  let headers: string[] = [];
  const server = createServer(async (request, response) => {
    headers = request.rawHeaders;
    response.setHeader('Content-Type', 'application/json');
    if (request.url?.startsWith('/large/')) await sendLargeAnswer(response);
    else response.end('{"ok":true}');
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  try {
    const launcher = join(workspace, 'apps/desktop/bin/pelmor');
    const memory = async (address: string) => {
      const document = join(folder, 'memory.pelm');
      await writeFile(document, section(address, 0));
      const report = 'process.on("exit", () => console.error(process.resourceUsage().maxRSS * 1024))';
      const env = {
        ...process.env,
        NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(report)}`,
      };
      return Number((await run(launcher, ['run', document], { env })).stderr);
    };
    const time = async (program: string, ...args: string[]) => {
      const start = performance.now();
      await run(program, args);
      return performance.now() - start;
    };
    const ratio = async (requests: number) => {
      const document = join(folder, `${requests}.pelm`);
      await writeFile(
        document,
        Array.from({ length: requests }, (_, index) => section(url, index)).join('\n'),
      );
      const quickest = { bare: Number.POSITIVE_INFINITY, pelmor: Number.POSITIVE_INFINITY };
      for (let round = 0; round < rounds; round++) {
        const bare = join(workspace, 'packages/engine/src/node/testing/bareProgram.mjs');
        quickest.pelmor = Math.min(quickest.pelmor, await time(launcher, 'run', document));
        const same = [url, String(requests), JSON.stringify(headers)];
        quickest.bare = Math.min(quickest.bare, await time('node', bare, ...same));
      }
      return quickest.pelmor / quickest.bare;
    };
    return [
      {
        what: 'pelmor run, one request, against a bare program',
        measured: await ratio(1),
        limit: 2.5,
        unit: 'times',
      },
      { what: 'pelmor run, 1,000 requests in turn', measured: await ratio(1000), limit: 2.5, unit: 'times' },
      {
        what: 'memory of pelmor run for a response of 100 MB',
        measured: ((await memory(`${url}large/`)) - (await memory(url))) / largeSize,
        limit: 1.7,
        unit: 'times its size',
      },
    ];
  } finally {
    server.close();
    await rm(folder, { recursive: true, force: true });
  }
}

/** As the editor writes it. */
const section = (url: string, index: number) => `\`\`\`pelm
---
type: request-separator
attrs:
  uid: "s${index}"
  colorIndex: 0
  label: "Request ${index}"
---
\`\`\`

\`\`\`pelm
---
type: request
attrs:
  uid: "r${index}"
  pluginId: "pelmor-rest-api"
  pluginVersion: "1.0.0"
content:
  - type: method
    content: "GET"
  - type: url
    content: "${url}items/${index}"
---
\`\`\`

\`\`\`pelm
---
type: headers-table
attrs:
  uid: "h${index}"
  pluginId: "pelmor-request-blocks"
  pluginVersion: "1.0.0"
content:
  - type: table
    rows:
      - row: ["X-Number", "${index}", ""]
---
\`\`\`
`;
