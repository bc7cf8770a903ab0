import { execFile } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { finished } from 'node:stream/promises';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { largeSize, sendLargeAnswer } from '@pelmor/engine/node/testing/sendLargeAnswer';
import { median } from '../../../tests/median';
import { build } from '../build.mjs';

const run = promisify(execFile);
const workspace = join(import.meta.dirname, '../../..');
const cloneLauncher = join(workspace, 'apps/desktop/bin/pelmor');
const bare = join(workspace, 'packages/engine/src/node/testing/bareProgram.mjs');
const peakMemoryModule = pathToFileURL(join(workspace, 'packages/engine/src/node/testing/peakMemory.mjs'));
const body = '{"name": "Ada", "active": true, "tags": ["a", "b"]}';

/** As many variables as a build server has. */
const buildEnvironment = {
  PATH: process.env.PATH,
  HOME: process.env.HOME,
  ...Object.fromEntries(
    Array.from({ length: 148 }, (_, index) => [`BUILD_${index}`, `/builds/value-${index}`]),
  ),
};

/** Whole programs side by side, start-up included; the medians of alternating rounds count. */
export default async function measureRun(launcher = cloneLauncher) {
  if (launcher === cloneLauncher) await build();
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-bench-'));
  const server = createServer(async (request, response) => {
    await finished(request.resume());
    response.setHeader('Content-Type', 'application/json');
    if (request.url?.startsWith('/large/')) await sendLargeAnswer(response);
    else response.end('{"ok":true}');
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  try {
    const memory = async (address: string) => {
      const document = join(folder, 'memory.pelm');
      await writeFile(document, section(address, 0));
      const report = `import { peakMemory } from '${peakMemoryModule}';
        process.on('exit', () => console.error(peakMemory()));`;
      const env = {
        ...process.env,
        NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(report)}`,
      };
      return Number((await run(launcher, ['run', document], { env })).stderr);
    };
    const time = async (program: string, ...args: string[]) => {
      const start = performance.now();
      await run(program, args, { env: buildEnvironment });
      return performance.now() - start;
    };
    const ratio = async (requests: number, rounds: number) => {
      const document = join(folder, `${requests}.pelm`);
      await writeFile(
        document,
        Array.from({ length: requests }, (_, index) => section(url, index)).join('\n'),
      );
      const ours: number[] = [];
      const floor: number[] = [];
      for (let round = 0; round < rounds; round++) {
        ours.push(await time(launcher, 'run', document));
        floor.push(await time('node', bare, url, String(requests), body));
      }
      return median(ours) / median(floor);
    };
    return [
      {
        what: 'pelmor run, one request, against a bare program',
        measured: await ratio(1, 21),
        limit: 1.6,
        unit: 'times',
      },
      {
        what: 'pelmor run, 1,000 requests in turn',
        measured: await ratio(1000, 9),
        limit: 2.2,
        unit: 'times',
      },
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
    content: "POST"
  - type: url
    content: "${url}items/${index}"
---
\`\`\`

\`\`\`pelm
---
type: json_body
attrs:
  uid: "b${index}"
  pluginId: "pelmor-rest-api"
  pluginVersion: "1.0.0"
  body: |-
    ${body}
---
\`\`\`
`;
