import { basename, dirname, isAbsolute, join } from 'node:path';
import type { EnvAddition, EnvTree } from '@pelmor/contract';
import { DEFAULT_PROFILE, nestedEnvKey, PELMOR_FOLDER } from '@pelmor/engine';
import { loadEnvironmentData, mergeEnvironments, pathInside, readYamlTrees } from '@pelmor/engine/node';
import { keepDotenvFiles } from './keepDotenvFiles';
import { keepOutOfGit } from './keepOutOfGit';
import type { WindowProject } from './windowProject';

type Project = Pick<WindowProject, 'root' | 'choice'>;

interface Place {
  folder: string;
  profile?: string;
  /** Begins the keys of the folder's environments. */
  prefix: string;
  /** The environment's name in the folder, or the path of its `.env` file. */
  name?: string;
}

async function placeOfActive({ root, choice }: Project): Promise<Place> {
  const { activeEnv, activeProfile } = choice;
  const own = { folder: root, profile: activeProfile, prefix: '' };
  const { data, sourcePaths, sourceProfiles } = await loadEnvironmentData(root, activeProfile);
  if (!activeEnv || !data.has(activeEnv)) return own;
  const isDotenv = isAbsolute(activeEnv);
  const holder = dirname(activeEnv);
  const owner = basename(holder) === PELMOR_FOLDER ? dirname(holder) : holder;
  const inside = isDotenv ? pathInside(root, owner)?.replaceAll('\\', '/') : sourcePaths?.get(activeEnv);
  if (!inside) return { ...own, name: activeEnv };
  const profile = sourceProfiles?.get(activeEnv) ?? DEFAULT_PROFILE;
  const prefix = nestedEnvKey(inside, profile, '');
  return {
    folder: join(root, inside),
    profile,
    prefix,
    name: isDotenv ? activeEnv : activeEnv.slice(prefix.length),
  };
}

/** A name may hold a dot in a file that was written by hand. */
function pathTo(tree: EnvTree, name: string): string[] | undefined {
  for (const [first, { children = {} }] of Object.entries(tree)) {
    if (first === name) return [first];
    const below = name.startsWith(`${first}.`) && pathTo(children, name.slice(first.length + 1));
    if (below) return [first, ...below];
  }
  return undefined;
}

/**
 * An addition without a path goes to the active environment, wherever that lies, or to "default" where none is active.
 * Gives the environments' keys, each before its children.
 */
export async function addEnvironments(project: Project, additions: EnvAddition[]): Promise<string[]> {
  const { root, choice } = project;
  const { folder, profile, prefix, name }: Place = additions.some(({ path }) => path.length === 0)
    ? await placeOfActive(project)
    : { folder: root, profile: choice.activeProfile, prefix: '' };
  const adopted = await keepDotenvFiles(root, folder, profile, choice.activeEnv);
  const active = name && (adopted.get(name) ?? name);
  const trees = await readYamlTrees(folder, profile);
  const path = active && (pathTo(trees.public, active) ?? pathTo(trees.private, active));
  const target = path ? { path } : { path: [DEFAULT_PROFILE], displayName: 'Default' };
  const placed = additions.map((addition) =>
    addition.path.length > 0 ? addition : { ...addition, ...target },
  );
  const keys = await mergeEnvironments(folder, profile, placed);
  await keepOutOfGit(folder);
  return keys.map((key) => prefix + key);
}
