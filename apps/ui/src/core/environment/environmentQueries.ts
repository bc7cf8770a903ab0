import type { EnvVariables } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { bridge, bridgeTo } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { useActiveProject } from '../project/useAppState';

/** A failure is logged and gives the fallback: variables are then shown as unknown, and the editor goes on. */
function orFallback<Value>(answer: Promise<Value>, fallback: Value, logText: string): Promise<Value> {
  return answer.catch((failure: unknown) => {
    console.error(logText, failure);
    return fallback;
  });
}

export function useEnvironments({ refetchOnMount = true } = {}) {
  const project = useActiveProject();
  return useQuery({
    queryKey: cacheKeys.environments(project),
    queryFn: () => bridgeTo({ project }).env.load(),
    refetchInterval: false,
    refetchOnMount,
  });
}

/** The variables of the chosen environment. */
export function useActiveEnvironment(): EnvVariables | undefined {
  const { data } = useEnvironments();
  return data?.activeEnv ? data.data[data.activeEnv] : undefined;
}

/** The variables that a document's requests get: those of the chosen environment, and of the `.env` files above it. */
export function useFileEnvironment(path?: string | null): EnvVariables | undefined {
  const { data: loaded, isPending } = useEnvironments();
  const active = useActiveEnvironment();
  const { data } = useQuery({
    queryKey: cacheKeys.fileEnvironment(
      path ?? '',
      loaded?.activeEnv ?? loaded?.lostEnv,
      loaded?.activeProfile,
    ),
    queryFn: () => bridge.env.forRequest(path ?? ''),
    enabled: !isPending,
  });
  return data ?? active;
}

export const useEnvironmentKeys = (path?: string | null) =>
  useQuery({
    queryKey: cacheKeys.environmentKeys(path ?? undefined),
    queryFn: () =>
      orFallback(bridge.env.getKeys(path ?? undefined), [], '[useEnvironmentKeys] Error loading keys:'),
    staleTime: 30_000,
    refetchInterval: false,
  });

/** The two files of a profile; without a name, of "default". */
export function useYamlEnvironments(profile?: string) {
  const project = useActiveProject();
  return useQuery({
    queryKey: cacheKeys.yamlEnvironments(project, profile),
    queryFn: () => bridgeTo({ project }).env.getYamlTrees(profile),
    staleTime: Number.POSITIVE_INFINITY,
  });
}

export function useEnvProfiles() {
  const project = useActiveProject();
  return useQuery({
    queryKey: cacheKeys.envProfiles(project),
    queryFn: () => bridgeTo({ project }).env.getProfiles(),
  });
}

export function useEnvProfileFiles() {
  const project = useActiveProject();
  return useQuery({
    queryKey: cacheKeys.envProfileFiles(project),
    queryFn: () => bridgeTo({ project }).env.getProfileFiles(),
  });
}

export function useNestedEnvSources() {
  const project = useActiveProject();
  return useQuery({
    queryKey: cacheKeys.nestedEnvSources(project),
    queryFn: () => bridgeTo({ project }).env.getNestedEnvSources(),
    enabled: project !== null,
    staleTime: Number.POSITIVE_INFINITY,
  });
}

const runtimeFreshness = { staleTime: 3000, refetchInterval: false } as const;

/** The names of the runtime variables of the chosen environment. */
export const usePelmVariablesKeys = () =>
  useQuery({
    queryKey: cacheKeys.variableKeys(),
    queryFn: () => orFallback(bridge.variables.getKeys(), [], '[usePelmVariablesKeys] Error loading keys:'),
    ...runtimeFreshness,
  });

export const usePelmVariableData = () =>
  useQuery({
    queryKey: cacheKeys.variableData(),
    queryFn: () => orFallback(bridge.variables.read(), {}, '[usePelmVariableData] Error loading data:'),
    ...runtimeFreshness,
  });
