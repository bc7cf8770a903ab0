/*
 * Writes and removes the agent skills on disk and keeps the settings in step with them. Switches,
 * background rewrites and the writing of all bundles pass through one queue; the unexported
 * functions that do the work expect to be called from inside it. A bundle is composed once and
 * then written for each host, and also to the shared folder if a copy of ours is there.
 */
import { mkdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { queueForFile, writeFileAtomic } from '@pelmor/engine/node';
import {
  type AgentHost,
  agentHosts,
  installMcpSkill,
  pelmorMcpServerName,
  pelmorMcpSkillText,
  removeMcpSkill,
  skillsFolder,
} from '@pelmor/engine/node/agents';
import { readText } from '../disk/readFiles';
import { extensionManager } from '../extensions/extensionManager';
import { appLogger, messageOf } from '../log/appLogger';
import { getUserSettings, updateUserSettings } from '../settings/userSettings';
import { shell } from '../shell';
import { composeSkillBundle, type SkillBundle } from './composeSkillBundle';

const SKILL_NAME = 'pelmor';
/** Older forms of the skill, which only Claude Code had. */
const OLD_FILES = ['pelmor.skill', 'pelmor-creator.skill'];

const home = () => shell.app.paths.home;
const isOn = (host: AgentHost) => getUserSettings().skills[host];

/** One change at a time, its setting included: a rewrite must not bring back what a switch has just removed. */
const queued = (task: () => Promise<void>) => queueForFile(skillsFolder(home(), 'agents'), task);

export const setSkillEnabled = (host: AgentHost, enabled: boolean): Promise<void> =>
  queued(async () => {
    // The host's own setting is still off here, so it is named explicitly; hosts already on are
    // rewritten with it.
    if (enabled) await installAgentSkills(agentHosts.filter((other) => other === host || isOn(other)));
    else await removeSkills(host);
    // Comes last, so that a failed write or removal leaves the setting as it was.
    await updateUserSettings({ skills: { [host]: enabled } });
  });

export async function switchSkillsOff(): Promise<void> {
  for (const host of agentHosts.filter(isOn)) await setSkillEnabled(host, false);
}

/** Brings the skills that are switched on up to date with the plugin list, in the background. */
export function maybeRecomposeSkills(): void {
  // The hosts are filtered when the task runs, not when it is queued, so a switch flipped in the
  // meantime counts.
  queued(() => installAgentSkills(agentHosts.filter(isOn))).catch((failure) =>
    appLogger.warn('system', 'The agent skills could not be written', messageOf(failure)),
  );
}

/**
 * Writes for all hosts, whatever their switches say, and leaves the settings alone.
 */
export const writeAllSkillBundles = (): Promise<void> => queued(() => writeSkillBundles(agentHosts));

async function installAgentSkills(hosts: AgentHost[]): Promise<void> {
  if (hosts.length === 0) return;
  await writeSkillBundles(hosts);
  for (const host of hosts) await installMcpSkill(home(), host);
  const shared = await findSharedSkill(pelmorMcpServerName);
  if (shared) await writeFileAtomic(join(shared, 'SKILL.md'), pelmorMcpSkillText);
}

async function writeSkillBundles(hosts: readonly AgentHost[]): Promise<void> {
  const bundle = await composeSkillBundle(extensionManager.extensions);
  for (const host of hosts) await writeSkillBundle(skillsFolder(home(), host, SKILL_NAME), bundle);
  const shared = await findSharedSkill(SKILL_NAME);
  if (shared) await writeSkillBundle(shared, bundle);
}

async function writeSkillBundle(folder: string, { skillMd, files }: SkillBundle): Promise<void> {
  await mkdir(folder, { recursive: true });
  // Clears the guides of plugins that are now disabled or gone, since the loop below only adds
  // files.
  await rm(join(folder, 'extensions'), { recursive: true, force: true });
  // `SKILL.md` comes after the guides, so it is replaced only once the files it lists exist.
  for (const [name, text] of Object.entries({ ...files, 'SKILL.md': skillMd })) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFileAtomic(join(folder, name), text);
  }
}

/** A copy that the user has put into the folder that agents share. We keep it fresh, but never make one. */
async function findSharedSkill(name: string): Promise<string | undefined> {
  const folder = skillsFolder(home(), 'agents', name);
  const text = (await readText(join(folder, 'SKILL.md')).catch(() => null)) ?? '';
  const frontMatter = /^---\r?\n(.*?)\r?\n---/s.exec(text.slice(0, 2000))?.[1] ?? '';
  // The closing quote must equal the opening one, and the name must fill the line: `name:
  // "pelmor"` matches, `name: pelmor-mcp` doesn't.
  return new RegExp(`^name:\\s*(["']?)${name}\\1\\s*$`, 'm').test(frontMatter) ? folder : undefined;
}

async function removeSkills(host: AgentHost): Promise<void> {
  // `force` lets names that don't exist pass without an error.
  for (const name of [SKILL_NAME, ...(host === 'claude' ? OLD_FILES : [])])
    await rm(skillsFolder(home(), host, name), { recursive: true, force: true });
  await removeMcpSkill(home(), host);
}
