import { accessSync, constants, statSync } from 'node:fs';
import { basename, delimiter, isAbsolute, join } from 'node:path';

/** The key in `.mcp.json`, the name of the Codex section and that of the skill. */
export const pelmorMcpServerName = 'pelmor-mcp';

export interface McpServerConfig {
  command: string;
  args: string[];
}

export const launcherName = (platform: string): string => (platform === 'win32' ? 'pelmor.cmd' : 'pelmor');

/** How an agent starts the server of a project: as `pelmor` where the PATH finds that, else by the launcher's path. */
export function mcpStdioServerConfig(project: string, launcher: string): McpServerConfig {
  // A relative entry means another folder for the agent.
  const folders = (process.env.PATH ?? '').split(delimiter).filter((folder) => isAbsolute(folder));
  const isInPath = folders.some((folder) => isProgram(join(folder, basename(launcher))));
  return { command: isInPath ? 'pelmor' : launcher, args: ['mcp-stdio', project] };
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
