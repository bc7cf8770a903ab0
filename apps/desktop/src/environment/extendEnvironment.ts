import { isAbsolute } from 'node:path';
import type { EnvExtension, ExtendEnvResult, ProjectState } from '@pelmor/contract';
import { DEFAULT_PROFILE } from '@pelmor/engine';
import { changeYamlTrees, ensureEnvPath, ensureMapping, profileFileNames } from '@pelmor/engine/node';
import { messageOf } from '../log/appLogger';

/** Adds public variables to the environment that is named, else to the active one. */
export async function extendEnvironment(
  root: string,
  { activeEnv, activeProfile }: Pick<ProjectState, 'activeEnv' | 'activeProfile'>,
  { comment, variables, envName = '' }: EnvExtension,
): Promise<ExtendEnvResult> {
  const file = profileFileNames(activeProfile).publicFile;
  try {
    const givenName = envName.replace(/[.\s]+/g, '');
    const path = givenName ? [givenName] : activePath(activeEnv);
    await changeYamlTrees(root, activeProfile, (trees) => {
      const node = ensureEnvPath(trees.public, path);
      if (!node.has('variables') && !node.has('displayName')) {
        node.set('displayName', givenName ? envName : comment);
      }
      const values = ensureMapping(node, 'variables');
      for (const { key, value } of variables) values.set(key, value);
      return trees;
    });
    return { file, success: true };
  } catch (failure) {
    return { file, success: false, error: messageOf(failure) };
  }
}

function activePath(activeEnv: string | null | undefined): string[] {
  // The key of a `.env` file or of a nested folder's environment is a path, not a name in this profile.
  if (activeEnv && (isAbsolute(activeEnv) || activeEnv.includes('/'))) {
    throw new Error(`${activeEnv} isn't in this project's own environments. Name the environment to extend.`);
  }
  const names = activeEnv?.split('.').filter(Boolean) ?? [];
  return names.length > 0 ? names : [DEFAULT_PROFILE];
}
