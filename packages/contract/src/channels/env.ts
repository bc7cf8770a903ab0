import { request } from '../channel';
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
  'env:setActive': request<(key: string) => void>(),
  'env:setActiveProfile': request<(profile: string) => void>(),
  'env:getProfiles': request<() => string[]>(),
  'env:getProfileFiles': request<() => Record<string, string>>(),
  'env:getYamlTrees': request<(options?: { profile?: string }) => EnvYamlTrees>(),
  'env:saveYamlTrees': request<(trees: EnvTreesToSave) => void>(),
  /** `conflicts` names what the files have changed too; never with a value. */
  'env:saveEdits': request<(edits: EnvEditsToSave) => { conflicts: string[] }>(),
  /** Into the active profile of the active project. Answers with the environments' keys, each before its children. */
  'env:merge': request<(additions: EnvAddition[]) => string[]>(),
  'env:getNestedEnvSources': request<() => NestedEnvSource[]>(),
  'env:createProfile': request<(name: string) => void>(),
  'env:deleteProfile': request<(name: string) => void>(),
  'env:renameProfile': request<(names: { oldName: string; newName: string }) => void>(),
  'env:extend-env-files': request<(extension: EnvExtension) => ExtendEnvResult[]>(),
  /** In JSON, a value between quotes is escaped. */
  'env:replaceVariables': request<(text: string, documentPath?: string, isJson?: boolean) => string>(),
  'env:forRequest': request<(documentPath: string) => EnvVariables>(),
  'env:getKeys': request<(documentPath?: string) => string[]>(),
};
