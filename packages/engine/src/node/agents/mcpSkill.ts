/*
 * Writes and removes the skill text in an agent's folder below a home folder; both ways get the
 * path from `skillsFolder` and the server's name, so removal finds what installation made.
 */
import { existsSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFileAtomic } from '../files/writeFileAtomic';
import { pelmorMcpServerName } from './mcpServerConfig';
import { pelmorMcpSkillText } from './pelmorMcpSkillText';

export const agentHosts = ['claude', 'codex'] as const;
/**
 * Derived from the list, so a host added there is accepted here too.
 */
export type AgentHost = (typeof agentHosts)[number];

/** `agents` is the folder that several agents share. */
export const skillsFolder = (home: string, host: AgentHost | 'agents', ...names: string[]): string =>
  join(home, `.${host}`, 'skills', ...names);

export async function installMcpSkill(home: string, host: AgentHost): Promise<void> {
  const folder = skillsFolder(home, host, pelmorMcpServerName);
  await mkdir(folder, { recursive: true });
  await writeFileAtomic(join(folder, 'SKILL.md'), pelmorMcpSkillText);
}

/** Whether it was there. */
export async function removeMcpSkill(home: string, host: AgentHost): Promise<boolean> {
  const folder = skillsFolder(home, host, pelmorMcpServerName);
  // `rm` with `force` also succeeds on a missing folder, so the answer has to be found beforehand.
  if (!existsSync(folder)) return false;
  // Takes the whole folder, with anything else that was put beside `SKILL.md`.
  await rm(folder, { recursive: true, force: true });
  return true;
}
