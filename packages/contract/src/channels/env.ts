import { change, request } from '../channel';
import type {
  EnvAddition,
  EnvEditsToSave,
  EnvExtension,
  EnvLoadResult,
  EnvTreesToSave,
  EnvVariables,
  EnvYamlTrees,
  ExtendEnvResult,
  NestedEnvSource,
} from '../records/environment';

export const envChannels = {
  'env:load': request<() => EnvLoadResult>(),
  'env:setActive': change<(key: string) => void>(),
  'env:setActiveProfile': change<(profile: string) => void>(),
  'env:getProfiles': request<() => string[]>(),
  'env:getProfileFiles': request<() => Record<string, string>>(),
  'env:getYamlTrees': request<(options?: { profile?: string }) => EnvYamlTrees>(),
  'env:saveYamlTrees': change<(trees: EnvTreesToSave) => void>(),
  /** `conflicts` names what the files have changed too; never with a value. */
  'env:saveEdits': change<(edits: EnvEditsToSave) => { conflicts: string[] }>(),
  /** Into the active profile of the active project. Answers with the environments' keys, each before its children. */
  'env:merge': change<(additions: EnvAddition[]) => string[]>(),
  'env:getNestedEnvSources': request<() => NestedEnvSource[]>(),
  'env:createProfile': change<(name: string) => void>(),
  'env:deleteProfile': change<(name: string) => void>(),
  'env:renameProfile': change<(names: { oldName: string; newName: string }) => void>(),
  'env:extend-env-files': change<(extension: EnvExtension) => ExtendEnvResult[]>(),
  /** In JSON, a value between quotes is escaped. */
  'env:replaceVariables': request<(text: string, documentPath?: string, isJson?: boolean) => string>(),
  'env:forRequest': request<(documentPath: string) => EnvVariables>(),
  'env:getKeys': request<(documentPath?: string) => string[]>(),
};
