// Our section of `~/.codex/config.toml`. The file is edited as text, since writing it from its values would lose the
// user's comments; the parser only proves that nothing else has changed.
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { isRecord } from '@pelmor/contract';
import { changeFile } from '../files/changeFile';
import { readForChange } from '../files/readFileBytes';
import { type McpServerConfig, pelmorMcpServerName } from './mcpServerConfig';

const HEADER = `[mcp_servers.${pelmorMcpServerName}]`;
const OWN_HEADER = /^\s*\[\s*(["']?)mcp_servers\1\s*\.\s*(["']?)pelmor-mcp\2\s*\]\s*(#.*\s*)?$/;
const SUB_HEADER = /^\s*\[\s*(["']?)mcp_servers\1\s*\.\s*(["']?)pelmor-mcp\2\s*\..*\]/;
const ANY_HEADER = /^\s*\[.*\]\s*(#.*\s*)?$/;
const NO_VALUE = /^\s*(#|$)/;
const OWN_VALUE = /^\s*(["']?)(command|args|url)\1\s*=/;

export async function registerCodexMcpServer(home: string, config: McpServerConfig): Promise<void> {
  await mkdir(join(home, '.codex'), { recursive: true });
  await changeCodexConfig(home, config);
}

/** Whether there was a section. Its sub-tables are the user's, and stay. */
export const removeCodexMcpServer = (home: string): Promise<boolean> => changeCodexConfig(home);

/** The headers of the sub-tables that `removeCodexMcpServer` has left. Codex takes them for a server without a command. */
export async function findCodexLeftovers(home: string): Promise<string[]> {
  const text = (await readForChange(join(home, '.codex', 'config.toml'))) ?? '';
  return text.split('\n').flatMap((line) => SUB_HEADER.exec(line)?.[0].trim() ?? []);
}

async function changeCodexConfig(home: string, config?: McpServerConfig): Promise<boolean> {
  const path = join(home, '.codex', 'config.toml');
  const { parse } = await import('smol-toml');
  const read = (text: string) => {
    try {
      return takeServer(parse(text.replace(/^\uFEFF/, ''), { integersAsBigInt: true }));
    } catch {
      // The parser's message quotes the file, which may hold keys.
      return undefined;
    }
  };
  return changeFile(path, (text) => {
    const before = read(text ?? '');
    if (!before) throw new Error(`${path} can't be read as TOML, so it wasn't changed. Mend it first.`);
    const isToml = (lines: string[]) => read(lines.join('')) !== undefined;
    const changed = withSection(text ?? '', isToml, config);
    const after = read(changed);
    if (
      !after ||
      !isDeepStrictEqual(after.rest, before.rest) ||
      !isDeepStrictEqual(after.server, config) ||
      (config && !isDeepStrictEqual(after.additions, before.additions))
    ) {
      throw new Error(
        `${path} wasn't changed, since that would have altered other settings. Remove ${HEADER} from it by hand.`,
      );
    }
    return changed === (text ?? '') ? null : changed;
  });
}

function takeServer({ mcp_servers: servers, ...settings }: Record<string, unknown>) {
  const { [pelmorMcpServerName]: own, ...others } = isRecord(servers) ? servers : {};
  const { command, args, url: _, ...additions } = isRecord(own) ? own : {};
  return {
    server: command === undefined ? undefined : { command, args },
    additions,
    rest: { settings, others },
  };
}

/** What the user has added to our section, such as a time limit or variables. A value may take several lines. */
function readAdditions(lines: string[], isToml: (lines: string[]) => boolean): string {
  const added: string[] = [];
  for (let start = 0, end = 0; start < lines.length; start = end) {
    do end += 1;
    while (end < lines.length && !isToml(lines.slice(start, end)));
    if (!OWN_VALUE.test(lines[start] ?? '')) added.push(...lines.slice(start, end));
  }
  return added.join('');
}

function withSection(text: string, isToml: (lines: string[]) => boolean, config?: McpServerConfig): string {
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  // JSON's escapes are TOML's too.
  const quote = (value: string) => JSON.stringify(value);
  const section = config
    ? [
        HEADER,
        `command = ${quote(config.command)}`,
        `args = [${config.args.map(quote).join(', ')}]`,
        '',
      ].join(lineEnd)
    : '';
  const lines = text.split(/(?<=\n)/);
  let start = lines.findIndex((line) => OWN_HEADER.test(line));
  if (start < 0) return config ? [text.trimEnd(), section].filter(Boolean).join(lineEnd + lineEnd) : text;

  let end = lines.findIndex((line, index) => index > start && ANY_HEADER.test(line));
  if (end < 0) end = lines.length;
  // Comments after the last value speak of what follows.
  while (NO_VALUE.test(lines[end - 1] ?? HEADER)) end -= 1;
  if (!config && lines[start - 1]?.trim() === '') start -= 1;
  const additions = config ? readAdditions(lines.slice(start + 1, end), isToml) : '';
  return lines.slice(0, start).join('') + section + additions + lines.slice(end).join('');
}
