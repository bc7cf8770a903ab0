import { Writable } from 'node:stream';
import { finished } from 'node:stream/promises';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { realTarget, writesSettled } from '@pelmor/engine/node';
import { hideSecrets } from '../document/knownSecrets';
import { outlivePlugins } from '../plugins/callPlugin';
import { reserveStandardOutput } from '../report/standardOutput';
import { onceInterrupted } from '../run/onceInterrupted';
import { ActivePlugins } from './ActivePlugins';
import type { McpSession } from './McpSession';
import { registerDocumentTools } from './registerDocumentTools';
import { registerEnvironmentTools } from './registerEnvironmentTools';
import { registerPluginTools } from './registerPluginTools';

/** Serves a project to a coding agent over standard input and output, until the input ends. */
export async function serveProject(folder: string): Promise<void> {
  const print = reserveStandardOutput();
  const session: McpSession = {
    root: realTarget(folder),
    plugins: new ActivePlugins(),
    selected: Promise.resolve({}),
    captured: new Map(),
    secrets: new Set(),
    failuresOfPlugins: [],
  };
  outlivePlugins((sentence) => {
    console.error(`  ✗  ${hideSecrets(sentence)}`);
    session.failuresOfPlugins.push(sentence);
  });
  const server = new McpServer({ name: 'pelmor', version: '0.1.0' });
  registerDocumentTools(server, session);
  registerEnvironmentTools(server, session);
  registerPluginTools(server, session);

  const output = new Writable({
    decodeStrings: false,
    write: (text: string, _encoding, done) => print(text).then(() => done(), done),
  });
  // Only a process that ends by itself ends its scripts.
  const interrupted = new Promise<void>((resolve) => onceInterrupted(() => resolve()));
  await server.connect(new StdioServerTransport(process.stdin, output));
  await Promise.race([finished(process.stdin, { writable: false }), interrupted]);
  await server.close();
  await writesSettled();
}
