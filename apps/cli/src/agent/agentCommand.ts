import { homedir } from 'node:os';
import { join } from 'node:path';
import {
  type AgentHost,
  agentHosts,
  findCodexLeftovers,
  installMcpSkill,
  launcherName,
  mcpStdioServerConfig,
  registerCodexMcpServer,
  registerMcpJson,
  removeCodexMcpServer,
  removeMcpSkill,
  unregisterMcpJson,
} from '@pelmor/engine/node/agents';

export interface AgentOptions {
  claude?: boolean;
  codex?: boolean;
  remove?: boolean;
}

const hostNames = { claude: 'Claude Code', codex: 'Codex' };

/** Seen from the built program. */
const launcher = join(import.meta.dirname, '../../desktop/bin', launcherName(process.platform));

/** Each host is reported when it is done, so that a failure with the second doesn't hide what the first changed. */
export async function agentCommand(project: string, options: AgentOptions): Promise<void> {
  const hosts = agentHosts.filter((host) => options[host] || (!options.claude && !options.codex));
  if (options.remove) {
    for (const host of hosts) {
      const name = hostNames[host];
      const wasThere = await removeAgentIntegration(project, host);
      console.log(wasThere ? `  ✓  Removed ${name} integration` : `  –  No ${name} integration to remove`);
    }
    const leftovers = hosts.includes('codex') ? await findCodexLeftovers(homedir()) : [];
    if (leftovers.length > 0)
      console.log(
        `     ~/.codex/config.toml keeps your own ${leftovers.join(', ')}. Remove that too, or Codex may not start.`,
      );
    return;
  }
  console.log();
  for (const host of hosts) {
    await installAgentIntegration(project, host);
    console.log(`  ✓  ${hostNames[host]}  —  registered for ${project}`);
  }
  console.log('\n  Restart Claude Code / Codex (or run /mcp) to pick up the new server.');
}

async function installAgentIntegration(project: string, host: AgentHost): Promise<void> {
  const config = mcpStdioServerConfig(project, launcher);
  await (host === 'claude' ? registerMcpJson(project, config) : registerCodexMcpServer(homedir(), config));
  await installMcpSkill(homedir(), host);
}

async function removeAgentIntegration(project: string, host: AgentHost): Promise<boolean> {
  const hadServer = await (host === 'claude' ? unregisterMcpJson(project) : removeCodexMcpServer(homedir()));
  return (await removeMcpSkill(homedir(), host)) || hadServer;
}
