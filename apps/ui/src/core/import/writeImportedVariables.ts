import type { EnvAddition, EnvLoadResult, EnvVariables } from '@pelmor/contract';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { invalidateEnvironmentQueries, invalidateRuntimeVariables } from '../environment/hooks';
import { boundBridge } from '../project/boundBridge';

export interface ImportTarget {
  label: string;
  /** Those of every environment, with what it inherits. */
  environments: EnvVariables[];
}

/** The active environment, else "default". */
export function resolveImportTargetEnvironment(loaded?: EnvLoadResult): ImportTarget {
  const { activeEnv, displayNames = {}, data = {} } = loaded ?? {};
  const label = activeEnv ? (displayNames[activeEnv] ?? activeEnv) : 'Default';
  return { label, environments: Object.values(data) };
}

/** The core merges the variables into the files as they are then, so a save made meanwhile stays. */
export async function writeImportedVariables(
  build: (target: ImportTarget) => Pick<EnvAddition, 'publicVars' | 'privateVars' | 'isTemplate'>,
  { env } = boundBridge(),
): Promise<ImportTarget> {
  const loaded = await env.load();
  const target = resolveImportTargetEnvironment(loaded);
  const [key = ''] = await env.merge([{ path: [], ...build(target) }]);
  if (!loaded.activeEnv) await env.setActive(key);
  await Promise.all([invalidateEnvironmentQueries(), invalidateRuntimeVariables(), refresh(cacheKeys.env())]);
  return target;
}
