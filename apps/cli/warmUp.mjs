// Sends one request with the built command, and keeps the code that V8 compiled for it: `node warmUp.mjs <output>`.
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const output = process.argv[2];
const require = createRequire(import.meta.url);
const server = createServer((_, response) =>
  response.setHeader('Content-Type', 'application/json').end('{}'),
);
await once(server.listen(0, '127.0.0.1'), 'listening');

const home = mkdtempSync(join(tmpdir(), 'pelmor-build-'));
const document = join(home, 'request.pelm');
const blocks = [
  'type: request-separator\nattrs:\n  uid: "s"\n  colorIndex: 0\n  label: "Request"',
  `type: request
attrs:
  uid: "r"
  pluginId: "pelmor-rest-api"
  pluginVersion: "1.0.0"
content:
  - type: method
    content: "POST"
  - type: url
    content: "{{base}}/items"`,
  'type: json_body\nattrs:\n  uid: "b"\n  body: |-\n    {"name": "Ada"}',
];
writeFileSync(document, blocks.map((block) => `\`\`\`pelm\n---\n${block}\n---\n\`\`\`\n`).join('\n'));

process.on('exit', () => {
  rmSync(home, { recursive: true, force: true });
  require(join(output, 'bundleLoader.cjs')).writeCodeCaches();
});
// The builder's own plugins and proxy stay out of it.
process.env = { HOME: home, USERPROFILE: home, base: `http://127.0.0.1:${server.address().port}` };
process.argv = [process.execPath, 'pelmor', 'run', document];
require(join(output, 'pelmor.cjs'));
