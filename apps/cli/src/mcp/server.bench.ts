import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { build as bundle } from 'esbuild';
import { median } from '../../../../tests/median';
import { build } from '../../build.mjs';

const bareServer = `
  import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
  import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
  import { z } from 'zod';
  const server = new McpServer({ name: 'bare', version: '1' });
  server.registerTool('echo', { inputSchema: { text: z.string() } }, () => ({ content: [] }));
  void server.connect(new StdioServerTransport());`;

const clientInfo = { name: 'bench', version: '1' };
const messages = [
  { id: 1, method: 'initialize', params: { protocolVersion: '2025-03-26', capabilities: {}, clientInfo } },
  { method: 'notifications/initialized' },
  { id: 2, method: 'tools/list' },
];

async function timeToTools(program: string, ...args: string[]): Promise<number> {
  const start = performance.now();
  const server = spawn(program, args, { stdio: ['pipe', 'pipe', 'inherit'] });
  const ended = once(server, 'exit');
  for (const message of messages) server.stdin.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`);
  let time = Number.NaN;
  for await (const line of createInterface(server.stdout)) {
    if (!JSON.parse(line).result.tools) continue;
    time = performance.now() - start;
    server.stdin.end();
  }
  await ended;
  return time;
}

export default async function measureServer() {
  await build();
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-bench-'));
  try {
    const stdin = { contents: bareServer, resolveDir: import.meta.dirname };
    await bundle({ stdin, bundle: true, minify: true, platform: 'node', outfile: join(folder, 'stdin.cjs') });
    const launcher = join(import.meta.dirname, '../../../desktop/bin/pelmor');
    const [ours, floor]: [number[], number[]] = [[], []];
    for (let round = 0; round < 21; round++) {
      ours.push(await timeToTools(launcher, 'mcp-stdio', folder));
      floor.push(await timeToTools('node', join(folder, 'stdin.cjs')));
    }
    const what = 'pelmor mcp-stdio to its list of tools, against a bare server';
    return [{ what, measured: median(ours) / median(floor), limit: 1.5, unit: 'times' }];
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
