import { emitPluginEvent } from '../../plugins/pluginEvents';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { refresh } from '../cache/refresh';
import { showFailure } from '../elements/showFailure';
import { boundBridge } from '../project/boundBridge';
import { useBoundMutation } from '../project/useBoundMutation';

/** All that is read from environment files. */
export const environmentFileKeys = [
  cacheKeys.environments(),
  cacheKeys.environmentKeys(),
  cacheKeys.fileEnvironment(),
  cacheKeys.envProfiles(),
  cacheKeys.envProfileFiles(),
  cacheKeys.yamlEnvironments(),
  cacheKeys.nestedEnvSources(),
];

export const invalidateEnvironmentQueries = (): Promise<void> => refresh(...environmentFileKeys);

export const invalidateRuntimeVariables = (): Promise<void> =>
  refresh(cacheKeys.variableKeys(), cacheKeys.variableData());

export async function setActiveEnvironment(key: string, core = boundBridge()): Promise<void> {
  await core.env.setActive(key);
  // Every environment has runtime variables of its own.
  await Promise.all([
    refresh(cacheKeys.environments(), cacheKeys.environmentKeys()),
    invalidateRuntimeVariables(),
  ]);
}

export const useSetActiveEnvironment = () =>
  useBoundMutation(async (core, key: string) => {
    await setActiveEnvironment(key, core);
    emitPluginEvent('environment:changed', { envPath: key });
  });

export const useSetActiveProfile = () =>
  useBoundMutation(async ({ env }, name: string) => {
    await env.setActiveProfile(name);
    await Promise.all([invalidateEnvironmentQueries(), invalidateRuntimeVariables()]);
  });

export const useCreateProfile = () =>
  useBoundMutation(async ({ env }, name: string) => {
    await env.createProfile(name);
    await invalidateEnvironmentQueries();
  });

export const useDeleteProfile = () =>
  useBoundMutation(async ({ env }, name: string) => {
    await env.deleteProfile(name).catch(showFailure(`Couldn't delete profile "${name}"`));
    await invalidateEnvironmentQueries();
  });

interface ProfileRename {
  project: string;
  oldName: string;
  newName: string;
}

/** `onRenamed` runs before the files are read again, so that what shows the profile can follow it. */
export const useRenameProfile = (onRenamed: (renamed: ProfileRename) => void) =>
  useBoundMutation(async ({ env }, renamed: ProfileRename) => {
    const { project, oldName, newName } = renamed;
    await env.renameProfile(oldName, newName);
    const cache = getQueryClient();
    const treesOf = (name: string) => cacheKeys.yamlEnvironments(project, name);
    cache.setQueryData(treesOf(newName), cache.getQueryData(treesOf(oldName)));
    cache.setQueryData<string[]>(cacheKeys.envProfiles(project), (names) =>
      names?.map((name) => (name === oldName ? newName : name)),
    );
    onRenamed(renamed);
    await invalidateEnvironmentQueries();
  });
