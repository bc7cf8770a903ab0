import { useMutation } from '@tanstack/react-query';
import { toast } from 'sonner';
import { emitPluginEvent } from '../../plugins/pluginEvents';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';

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

export const useRenameProfile = () =>
  useMutation({
    mutationFn: ({ oldName, newName }: { oldName: string; newName: string }) =>
      bridge.env.renameProfile(oldName, newName),
    onSuccess: invalidateEnvironmentQueries,
  });
