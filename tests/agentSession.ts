import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { onTestFinished } from 'vitest';

export const launcher = join(import.meta.dirname, '../apps/desktop/bin/pelmor');

/** Without a `pelmor` that the machine may have in `/usr/local/bin`. */
const PATH = `${dirname(process.execPath)}:/usr/bin:/bin`;

export const pelmor = (cwd: string, home: string, ...args: string[]) =>
  promisify(execFile)(launcher, args, { cwd, env: { PATH, HOME: home } }).then(
    (output) => ({ ...output, code: 0 }),
    (failure: { stdout: string; stderr: string; code: number }) => failure,
  );

/** Starts the server as the project's `.mcp.json` says, as a coding agent does. */
export async function startAgentSession(project: string, env: { HOME: string } & Record<string, string>) {
  const { mcpServers } = JSON.parse(await readFile(join(project, '.mcp.json'), 'utf8'));
  const transport = new StdioClientTransport({
    ...mcpServers['pelmor-mcp'],
    env: { PATH, ...env },
    stderr: 'pipe',
  });
  const client = new Client({ name: 'test', version: '1' });
  /** Every line of standard output that is no protocol ends up here. */
  const errors: Error[] = [];
  const printed: string[] = [];
  client.onerror = (error) => errors.push(error);
  transport.stderr?.on('data', (text) => printed.push(String(text)));
  await client.connect(transport);
  onTestFinished(() => client.close());

  async function call(name: string, input: Record<string, unknown> = {}, signal?: AbortSignal) {
    const { content, isError } = await client.callTool({ name, arguments: input }, undefined, { signal });
    return { text: (content as [{ text: string }])[0].text, isError: isError === true };
  }
  const ask = async (name: string, input?: Record<string, unknown>) =>
    JSON.parse((await call(name, input)).text);
  return { client, errors, printed, call, ask };
}
