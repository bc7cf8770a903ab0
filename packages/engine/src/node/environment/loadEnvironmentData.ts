import { isAbsolute } from 'node:path';
import type { EnvFileProblem } from '@pelmor/contract';
import { loadDotenvEnvironments, withSuffixChain } from './dotenv';
import type { Environments } from './envTree';
import { getNestedEnvDirsCached, loadNestedEnvSources, type NestedEnvironments } from './nestedFolders';
import { loadProfileEnvironments } from './profileFiles';

export interface EnvironmentData
  extends Environments,
    Partial<Pick<NestedEnvironments, 'sourcePaths' | 'sourceProfiles'>> {
  /** The profile's public file, relative to the project; absent when `.env` files serve. */
  profileFile?: string;
  problems: EnvFileProblem[];
}

/** All environments of a project: its profile's or its `.env` files, then those of nested folders. */
export async function loadEnvironmentData(
  root: string,
  profile?: string | null,
  activeKey?: string | null,
): Promise<EnvironmentData> {
  const [own, nested] = await Promise.all([
    loadOwnEnvironments(root, profile),
    getNestedEnvDirsCached(root).then((folders) =>
      folders.length > 0 ? loadNestedEnvSources(root, folders) : undefined,
    ),
  ]);
  const data = new Map([...own.data, ...(nested?.data ?? [])]);
  if (activeKey && data.has(activeKey) && isAbsolute(activeKey)) {
    data.set(activeKey, withSuffixChain(data, activeKey));
  }
  return {
    ...own,
    ...nested,
    data,
    displayNames: new Map([...own.displayNames, ...(nested?.displayNames ?? [])]),
    problems: [...own.problems, ...(nested?.problems ?? [])],
  };
}

/** Those of the profile, or the `.env` files when it has none. */
export async function loadOwnEnvironments(root: string, profile?: string | null): Promise<EnvironmentData> {
  const { profileFile, ...environments } = await loadProfileEnvironments(root, profile ?? undefined);
  if (environments.data.size > 0) return { ...environments, profileFile };
  return { ...environments, data: await loadDotenvEnvironments(root) };
}
