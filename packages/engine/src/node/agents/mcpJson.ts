// A project's `.mcp.json`, where Claude Code finds its servers.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '@pelmor/contract';
import { changeFile } from '../files/changeFile';
import { changeGitignore, withIgnoreLines } from '../files/gitignore';
import { readForChange } from '../files/readFileBytes';
import { type McpServerConfig, pelmorMcpServerName } from './mcpServerConfig';

const FILE_NAME = '.mcp.json';
const IGNORE_COMMENT = '# Pelmor MCP registration (contains a machine-specific absolute path)';

type Servers = Record<string, unknown>;

/**
 * A missing or blank file counts as `{}`, and a missing or null `mcpServers` as an empty list. The
 * other top-level fields are carried along, so they survive when the file is written again.
 */
function parseMcpJson(text: string | null, path: string): { mcpServers: Servers } {
  let file: unknown;
  try {
    file = JSON.parse(text?.trim() || '{}');
  } catch {
    // The parser's message quotes the file, which may hold other servers' keys.
  }
  const mcpServers = isRecord(file) && (file.mcpServers ?? {});
  if (isRecord(file) && isRecord(mcpServers)) return { ...file, mcpServers };
  throw new Error(
    `${path} can't be read as a JSON list of servers, so it wasn't changed. Mend it or remove it.`,
  );
}

/**
 * `change` edits the parsed servers in place and tells whether to write. On false the text becomes
 * null and the file stays as it is, without being formatted anew.
 */
function changeServers(project: string, change: (servers: Servers) => boolean): Promise<boolean> {
  const path = join(project, FILE_NAME);
  const changeText = (text: string | null) => {
    const file = parseMcpJson(text, path);
    return change(file.mcpServers) ? `${JSON.stringify(file, null, 2)}\n` : null;
  };
  // Passing the project lets the change be refused where the file is a link that leads out of it.
  return changeFile(path, changeText, { project });
}

export async function registerMcpJson(project: string, config: McpServerConfig): Promise<void> {
  await changeServers(project, (servers) => {
    const earlier = servers[pelmorMcpServerName];
    // The user may have added variables to it.
    const additions = isRecord(earlier) && earlier.command ? earlier : {};
    // `config` comes last, so its command and args win: `{ command: 'old', env }` keeps `env`
    // only. An earlier entry without a command is replaced entirely.
    servers[pelmorMcpServerName] = { ...additions, ...config };
    return true;
  });
  // Runs after the entry is written, so a refused `.mcp.json` leaves `.gitignore` untouched.
  await ignoreMcpJsonInGitignore(project);
}

/** Whether there was an entry. */
export const unregisterMcpJson = (project: string): Promise<boolean> =>
  changeServers(project, (servers) => pelmorMcpServerName in servers && delete servers[pelmorMcpServerName]);

/**
 * A file that can't be read or parsed counts as not registered, so callers get false instead of an
 * error.
 */
export function isMcpJsonRegistered(project: string): Promise<boolean> {
  const path = join(project, FILE_NAME);
  return readForChange(path)
    .then((text) => Boolean(parseMcpJson(text, path).mcpServers[pelmorMcpServerName]))
    .catch(() => false);
}

async function ignoreMcpJsonInGitignore(project: string): Promise<void> {
  if (!existsSync(join(project, '.git'))) return;
  await changeGitignore(project, (text) => {
    // Lines are compared whole once trimmed, which also copes with Windows line ends. A match
    // returns null, so repeated registration adds no second line.
    if (text?.split('\n').some((line) => line.trim() === FILE_NAME)) return null;
    return withIgnoreLines(text ?? '', [...(text ? [''] : []), IGNORE_COMMENT, FILE_NAME]);
  });
}
