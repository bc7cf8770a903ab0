import { useMutation } from '@tanstack/react-query';
import { toast } from 'sonner';
import { emitPluginEvent } from '../../plugins/pluginEvents';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { refresh } from '../cache/refresh';
import { useActiveProject } from '../project/useAppState';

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

export async function setActiveEnvironment(key: string): Promise<void> {
  await bridge.env.setActive(key);
  // Every environment has runtime variables of its own.
  await Promise.all([
    refresh(cacheKeys.environments(), cacheKeys.environmentKeys()),
    invalidateRuntimeVariables(),
  ]);
}

export const useSetActiveEnvironment = () =>
  useMutation({
    mutationFn: setActiveEnvironment,
    onSuccess: (_, key) => emitPluginEvent('environment:changed', { envPath: key }),
  });

export const useSetActiveProfile = () =>
  useMutation({
    mutationFn: (name: string) => bridge.env.setActiveProfile(name),
    onSuccess: () => Promise.all([invalidateEnvironmentQueries(), invalidateRuntimeVariables()]),
  });

export const useCreateProfile = () =>
  useMutation({
    mutationFn: (name: string) => bridge.env.createProfile(name),
    onSuccess: invalidateEnvironmentQueries,
  });

export const useDeleteProfile = () =>
  useMutation({
    mutationFn: (name: string) => bridge.env.deleteProfile(name),
    onSuccess: invalidateEnvironmentQueries,
    onError: ({ message }, name) =>
      toast.error(`Couldn't delete profile "${name}"`, { description: message }),
  });

/** `onRenamed` runs before the files are read again, so that what shows the profile can follow it. */
export const useRenameProfile = (onRenamed: (oldName: string, newName: string) => void) => {
  const project = useActiveProject();
  return useMutation({
    mutationFn: ({ oldName, newName }: { oldName: string; newName: string }) =>
      bridge.env.renameProfile(oldName, newName),
    onSuccess: (_, { oldName, newName }) => {
      const cache = getQueryClient();
      const treesOf = (name: string) => cacheKeys.yamlEnvironments(project, name);
      cache.setQueryData(treesOf(newName), cache.getQueryData(treesOf(oldName)));
      cache.setQueryData<string[]>(cacheKeys.envProfiles(), (names) =>
        names?.map((name) => (name === oldName ? newName : name)),
      );
      onRenamed(oldName, newName);
      return invalidateEnvironmentQueries();
    },
  });
};
