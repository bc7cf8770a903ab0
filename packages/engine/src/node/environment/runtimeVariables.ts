import { constants, existsSync } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import { isRecord, type RuntimeVariables } from '@pelmor/contract';
import { parseExactJson, stringifyExactJson } from '../../capture/exactJson';
import { DEFAULT_PROFILE, nestedEnvKey } from '../../environment/profileName';
import { isMissing, queueForFile } from '../files/fileQueue';
import { readFileBytes } from '../files/readFileBytes';
import { leadsOutOf, refuseLinkOut } from '../files/refuseLinkOut';
import { writeFileAtomic } from '../files/writeFileAtomic';
import type { EnvironmentChoice } from './requestEnvironment';

/** The section of variables that were captured while no environment was active. */
export const GLOBAL_ENV_KEY = '__global__';

/** Section keys to variables. A file of an earlier version may hold plain values beside the sections. */
export type RuntimeSections = Record<string, unknown>;

const filePath = (folder: string) => join(folder, '.pelmor', '.process.env.json');

interface RuntimeFile {
  sections: RuntimeSections;
  /** Why the file's content can't be used. */
  problem?: Error;
}

/** A missing file is an empty one; what can't be read comes back as empty with a problem. */
export async function readRuntimeVariables(folder: string): Promise<RuntimeFile> {
  try {
    // Any JSON file of the user would become variables, which a request can send anywhere.
    if (existsSync(filePath(folder)) && leadsOutOf(folder, filePath(folder)))
      throw new Error(`${filePath(folder)} leads out of the project, so it is not read.`);
    // Some editors put a byte-order mark in front, which no JSON may begin with.
    const text = (await readFileBytes(filePath(folder))).toString('utf8').trim();
    const content: unknown = text ? parseExactJson(text) : {};
    if (!isRecord(content)) return { sections: {}, problem: new Error('The file holds no JSON object.') };
    const isFlat =
      !Object.hasOwn(content, GLOBAL_ENV_KEY) &&
      Object.keys(content).length > 0 &&
      !Object.values(content).some(isRecord);
    return { sections: isFlat ? { [GLOBAL_ENV_KEY]: content } : content };
  } catch (error) {
    if (isMissing(error)) return { sections: {} };
    // The parser's own message quotes the text, which holds secrets.
    if (error instanceof SyntaxError)
      return { sections: {}, problem: new Error("The file isn't valid JSON.") };
    return { sections: {}, problem: error instanceof Error ? error : new Error(String(error)) };
  }
}

export function sectionOf(sections: RuntimeSections, key: string): RuntimeVariables {
  const section = Object.hasOwn(sections, key) ? sections[key] : undefined;
  return isRecord(section) ? section : {};
}

/** What the sections of a profile's environments begin with: another profile may have environments of the same names. */
export const sectionPrefixOf = (profile?: string | null): string =>
  !profile || profile === DEFAULT_PROFILE ? '' : nestedEnvKey('', profile, '');

/** The section of what requests capture in an environment. */
export function sectionKeyOf(folder: string, { activeEnv, activeProfile }: EnvironmentChoice): string {
  if (!activeEnv || activeEnv === GLOBAL_ENV_KEY) return GLOBAL_ENV_KEY;
  // The key of a `.env` file or of a nested folder's environment says whose it is. A name may have a slash, too.
  const [place = ''] = activeEnv.split(/::|\//, 1);
  const isPath = isAbsolute(activeEnv) || (place !== activeEnv && existsSync(join(folder, place)));
  return isPath ? activeEnv : sectionPrefixOf(activeProfile) + activeEnv;
}

/** The variables that requests see: those of the environment over the global ones. */
export const mergedSection = (sections: RuntimeSections, key: string): RuntimeVariables => ({
  ...sectionOf(sections, GLOBAL_ENV_KEY),
  ...sectionOf(sections, key),
});

/** What requests have captured and may use in an environment. */
export async function readCaptured(folder: string, choice: EnvironmentChoice): Promise<RuntimeVariables> {
  const { sections } = await readRuntimeVariables(folder);
  return mergedSection(sections, sectionKeyOf(folder, choice));
}

/**
 * Changes one section. `change` gets its variables and gives the new ones, or nothing to leave the file alone; it
 * sees every change that was asked for earlier. Answers where the copy of an unreadable file was kept.
 */
export const changeRuntimeVariables = (
  folder: string,
  key: string,
  change: (variables: RuntimeVariables, sections: RuntimeSections) => RuntimeVariables | undefined,
): Promise<{ keptCopy?: string }> =>
  changeSections(folder, (sections) => {
    const variables = change(sectionOf(sections, key), sections);
    return variables && { ...sections, [key]: variables };
  });

/** Moves sections, all at once, so that two names can be swapped. One without a new key is deleted. False when none was. */
export async function moveSections(
  folder: string,
  keyAfter: (key: string) => string | undefined,
): Promise<boolean> {
  let isChanged = false;
  await changeSections(folder, (sections) => {
    const moved = Object.entries(sections).flatMap(([key, section]) => {
      const after = isRecord(section) && key !== GLOBAL_ENV_KEY ? keyAfter(key) : key;
      isChanged ||= after !== key;
      return after === undefined ? [] : [[after, section]];
    });
    return isChanged ? Object.fromEntries(moved) : undefined;
  });
  return isChanged;
}

function changeSections(
  folder: string,
  change: (sections: RuntimeSections) => RuntimeSections | undefined,
): Promise<{ keptCopy?: string }> {
  const path = filePath(folder);
  return queueForFile(path, async () => {
    const { sections, problem } = await readRuntimeVariables(folder);
    const changed = change(sections);
    if (!changed) return {};
    await refuseLinkOut(folder, path);
    const keptCopy = problem && (await keepCopy(path));
    // Captured and OAuth tokens are not for the machine's other users.
    await writeFileAtomic(path, stringifyExactJson(changed, 2), { mode: 0o600 });
    return { keptCopy };
  });
}

async function keepCopy(path: string): Promise<string> {
  const moment = new Date().toISOString().replace(/[:.]/g, '-');
  const copy = path.replace(/\.json$/, `.unreadable-${moment}.json`);
  await copyFile(path, copy, constants.COPYFILE_EXCL);
  return copy;
}

/**
 * Plain values beside the sections are leftovers of an earlier version. One that has the name of a variable just
 * written into an environment would only confuse whoever reads the file.
 */
export function pruneFlatSiblings(sections: RuntimeSections, key: string, names: readonly string[]): void {
  if (key === GLOBAL_ENV_KEY) return;
  for (const name of names) {
    if (name === GLOBAL_ENV_KEY || name === key || !Object.hasOwn(sections, name)) continue;
    if (!isRecord(sections[name])) delete sections[name];
  }
}
