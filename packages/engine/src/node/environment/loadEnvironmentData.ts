import type { EnvFileProblem, EnvVariables } from '@pelmor/contract';
import { loadDotenvEnvironments } from './dotenv';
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

/** All environments of a project: its profile's, its `.env` files, then those of nested folders. */
export async function loadEnvironmentData(
  root: string,
  profile?: string | null,
  activeKey?: string | null,
): Promise<EnvironmentData> {
  const [{ profileFile, ...own }, nested] = await Promise.all([
    loadProfileEnvironments(root, profile ?? undefined),
    getNestedEnvDirsCached(root).then((folders) =>
      folders.length > 0 ? loadNestedEnvSources(root, folders, activeKey) : undefined,
    ),
  ]);
  const hasOwn = own.data.size > 0;
  const dotenv = await loadDotenvEnvironments(root, hasOwn, activeKey);
  return {
    ...(hasOwn && { profileFile }),
    ...nested,
    data: new Map<string, EnvVariables>([...own.data, ...dotenv, ...(nested?.data ?? [])]),
    displayNames: new Map([...own.displayNames, ...(nested?.displayNames ?? [])]),
    problems: [...own.problems, ...(nested?.problems ?? [])],
  };
}
