import { isAbsolute, join } from 'node:path';
import type { EnvAddition, EnvTree } from '@pelmor/contract';
import { DEFAULT_PROFILE, nestedEnvKey } from '@pelmor/engine';
import { describeMissing, loadEnvironmentData, mergeEnvironments, readYamlTrees } from '@pelmor/engine/node';
import { addToDotenv } from './addToDotenv';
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
  const { data, sourcePaths, sourceProfiles } = await loadEnvironmentData(root, activeProfile, activeEnv);
  if (!activeEnv) return own;
  if (!data.has(activeEnv)) throw new Error(describeMissing(activeEnv));
  const inside = sourcePaths?.get(activeEnv);
  if (!inside) return { ...own, name: activeEnv };
  const profile = sourceProfiles?.get(activeEnv) ?? DEFAULT_PROFILE;
  const prefix = nestedEnvKey(inside, profile, '');
  return { folder: join(root, inside), profile, prefix, name: activeEnv.slice(prefix.length) };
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
  const dotenv = name && isAbsolute(name) ? name : '';
  // Samples are for colleagues, too, so they go to the profile's shared file.
  const toDotenv = additions.filter(({ path, isTemplate }) => dotenv && path.length === 0 && !isTemplate);
  for (const addition of toDotenv) await addToDotenv(root, dotenv, addition);
  const others = additions.filter((addition) => !toDotenv.includes(addition));
  if (others.length === 0) return toDotenv.map(() => dotenv);
  const trees = await readYamlTrees(folder, profile);
  const path = name && (pathTo(trees.public, name) ?? pathTo(trees.private, name));
  const target = path ? { path } : { path: [DEFAULT_PROFILE], displayName: 'Default' };
  const placed = others.map((addition) => (addition.path.length > 0 ? addition : { ...addition, ...target }));
  const keys = await mergeEnvironments(folder, profile, placed);
  await keepOutOfGit(folder);
  return keys.map((key) => prefix + key);
}
