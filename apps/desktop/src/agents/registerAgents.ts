/*
 * Connects the page's skill switches and MCP commands to the code that does the work. Handlers
 * that change something answer with an outcome rather than a rejection, so the page gets a message
 * it can show. It also ties the skills to two events: a change of the plugin list rewrites them,
 * and a settings reset removes them first.
 */
import { mcpChannels, type Outcome, skillChannels } from '@pelmor/contract';
import {
  isMcpJsonRegistered,
  mcpStdioServerConfig,
  registerCodexMcpServer,
  registerMcpJson,
  unregisterMcpJson,
} from '@pelmor/engine/node/agents';
import type { IpcEvent } from '@pelmor/shell';
import { cliLauncherPath } from '../cli/cliPaths';
import { isCliInstalled } from '../cli/installCli';
import { registerChannels } from '../ipc/registerChannels';
import { messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { beforeSettingsReset } from '../settings/userSettings';
import { shell } from '../shell';
import { projectOf } from '../windows/projectOf';
import {
  maybeRecomposeSkills,
  setSkillEnabled,
  switchSkillsOff,
  writeAllSkillBundles,
} from './installAgentSkills';

/**
 * `work` is called inside the `try`, so what it throws synchronously, such as the error of
 * `requireProject`, becomes an outcome too.
 */
async function outcomeOf(work: () => Promise<unknown>): Promise<Outcome> {
  try {
    await work();
    return { success: true };
  } catch (failure) {
    return { success: false, message: messageOf(failure) || 'Unknown error' };
  }
}

function requireProject(event: IpcEvent): string {
  const project = projectOf(event);
  if (!project) throw new Error('No active project');
  return project;
}

/** A clone needs no link: its entries name the launcher by its path. */
const hasCli = async () => !shell.app.isPackaged || isCliInstalled();

async function initializeMcp(project: string): Promise<void> {
  // Checked before anything is written, so that no entry names a launcher that isn't there.
  if (!(await hasCli()))
    throw new Error("The Pelmor CLI isn't installed yet — install it from Settings before initializing MCP.");
  const config = mcpStdioServerConfig(project, cliLauncherPath());
  // The steps aren't undone: if a later one fails, the outcome is a failure but the earlier
  // entries remain.
  await registerMcpJson(project, config);
  await registerCodexMcpServer(shell.app.paths.home, config);
  await writeAllSkillBundles();
}

export function registerAgents(): void {
  registerChannels(skillChannels, {
    'skills:setClaude': (_event, enabled) => outcomeOf(() => setSkillEnabled('claude', enabled)),
    'skills:setCodex': (_event, enabled) => outcomeOf(() => setSkillEnabled('codex', enabled)),
  });
  registerChannels(mcpChannels, {
    'mcp:initialize': (event) => outcomeOf(() => initializeMcp(requireProject(event))),
    'mcp:disable': (event) => outcomeOf(() => unregisterMcpJson(requireProject(event))),
    'mcp:status': async (event) => {
      const project = projectOf(event);
      // Without a project the launcher isn't looked up, and `cliInstalled` is simply reported as
      // true.
      if (!project) return { registered: false, cliInstalled: true };
      return { registered: await isMcpJsonRegistered(project), cliInstalled: await hasCli() };
    },
  });
  windowEventBroadcaster.on('extensions:changed', maybeRecomposeSkills);
  // Must run before the reset, because the settings tell which hosts have skills to remove.
  beforeSettingsReset(switchSkillsOff);
}
