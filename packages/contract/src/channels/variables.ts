import { change, request } from '../channel';

/** Values that requests captured from responses and that scripts set, by name. */
export type RuntimeVariables = Record<string, unknown>;

/** `environment` names the section; absent means that of the active environment. */
export const variablesChannels = {
  'variables:getKeys': request<(environment?: string | null) => string[]>(),
  'variables:read': request<(environment?: string | null) => RuntimeVariables>(),
  'variables:readMerged': request<(environment?: string | null) => RuntimeVariables>(),
  'variables:get': request<(name: string, environment?: string | null) => unknown>(),
  'variables:getActiveEnvKey': request<() => string>(),
  'variables:set': change<(name: string, value: unknown, environment?: string | null) => boolean>(),
  'variables:writeVariables':
    change<(values: RuntimeVariables | string | undefined, environment?: string | null) => void>(),
  'variables:mergeVariables': change<(values: RuntimeVariables, environment?: string | null) => void>(),
  'variables:deleteKey': change<(name: string, environment?: string | null) => void>(),
};
