import type {
  EnvAddition,
  EnvLoadResult,
  EnvTree,
  EnvTreeNode,
  EnvVariables,
  EnvYamlTrees,
} from '@pelmor/contract';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { invalidateEnvironmentQueries, invalidateRuntimeVariables } from '../environment/hooks';
import { boundBridge } from '../project/boundBridge';

export interface ImportTarget {
  segments: string[];
  label: string;
  createEnv: boolean;
  needsActivate: boolean;
  /** Those of every environment, with what it inherits. */
  environments: EnvVariables[];
}

const findEnvNode = (tree: EnvTree | undefined, segments: string[]) =>
  segments.reduce<EnvTreeNode | undefined>((node, name) => node?.children?.[name], { children: tree });

/** The active environment where the profile's files hold it, else "default". */
export function resolveImportTargetEnvironment(loaded?: EnvLoadResult, trees?: EnvYamlTrees): ImportTarget {
  const active = loaded?.activeEnv;
  const environments = Object.values(loaded?.data ?? {});
  const segments = active?.split('.') ?? [];
  if (active && (findEnvNode(trees?.public, segments) || findEnvNode(trees?.private, segments))) {
    const label = loaded.displayNames[active] ?? active;
    return { segments, label, createEnv: false, needsActivate: false, environments };
  }
  return {
    segments: ['default'],
    label: 'Default',
    createEnv: !trees?.public.default,
    needsActivate: true,
    environments,
  };
}

/** The core merges the variables into the files as they are then, so a save made meanwhile stays. */
export async function writeImportedVariables(
  build: (target: ImportTarget) => Pick<EnvAddition, 'publicVars' | 'privateVars'>,
  { env } = boundBridge(),
): Promise<ImportTarget> {
  const loaded = await env.load();
  const target = resolveImportTargetEnvironment(
    loaded,
    await env.getYamlTrees(loaded.activeProfile || undefined),
  );
  const displayName = target.createEnv ? target.label : undefined;
  await env.merge([{ path: target.segments, displayName, emptyIsPlaceholder: true, ...build(target) }]);
  if (target.needsActivate) await env.setActive(target.segments.join('.'));
  await Promise.all([invalidateEnvironmentQueries(), invalidateRuntimeVariables(), refresh(cacheKeys.env())]);
  return target;
}
