import { ask, askAll } from '../bridge';
import type { EnvExtension, EnvTree } from '../records/environment';

export const envMembers = {
  ...askAll(
    'env:',
    'load',
    'setActive',
    'saveEdits',
    'merge',
    'replaceVariables',
    'forRequest',
    'getKeys',
    'getProfiles',
    'getProfileFiles',
    'getNestedEnvSources',
    'setActiveProfile',
    'createProfile',
    'deleteProfile',
  ),
  extendEnvs: ask(
    'env:extend-env-files',
    (comment: string, variables: EnvExtension['variables'], envName?: string) => [
      { comment, variables, envName },
    ],
  ),
  getYamlTrees: ask('env:getYamlTrees', (profile?: string) => (profile ? [{ profile }] : [])),
  saveYamlTrees: ask(
    'env:saveYamlTrees',
    (publicTree: EnvTree, privateTree: EnvTree, profile?: string, projectPath?: string) => [
      { publicTree, privateTree, profile, projectPath },
    ],
  ),
  renameProfile: ask('env:renameProfile', (oldName: string, newName: string) => [{ oldName, newName }]),
};

export const variableMembers = askAll(
  'variables:',
  'getKeys',
  'read',
  'readMerged',
  'getActiveEnvKey',
  'get',
  'set',
  'writeVariables',
  'mergeVariables',
  'deleteKey',
);
