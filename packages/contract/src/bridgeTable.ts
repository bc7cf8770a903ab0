import {
  ask,
  askAll,
  type Connected,
  connect,
  hear,
  type Listener,
  type PageConnection,
  tell,
} from './bridge';
import type { EnvExtension, EnvTree } from './records/environment';

/** The whole surface through which a page reaches the core. */
const bridgeTable = {
  isApp: () => true as const,
  platform: (connection: PageConnection) => connection.platform,
  removeListener: (connection: PageConnection) => (channel: string) => connection.removeAll(channel),
  openExternal: tell('open-external'),
  getVersion: ask('get-app-version'),
  mainwindow: askAll('mainwindow:', 'minimize', 'maximize', 'close', 'closeAndDeleteState', 'isMaximized'),
  themes: askAll('themes:', 'list', 'load', 'sync'),
  userSettings: {
    ...askAll('usersettings:', 'get', 'set', 'reset', 'toggleEarlyAccess'),
    onChange: hear('settings:changed'),
  },
  processMonitor: {
    getActive: ask('process:getActive'),
    clearHistory: ask('process:clearHistory'),
    subscribe: hear('process:update'),
  },
  env: {
    ...askAll(
      'env:',
      'load',
      'setActive',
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
  },
  variables: askAll(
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
  ),
  ipc: {
    on:
      (connection: PageConnection) =>
      (channel: string, listener: (event: unknown, payload: never) => void) => {
        connection.removeAll(channel);
        connection.on(channel, ((payload: never) => listener({ channel }, payload)) as Listener);
      },
    invoke:
      (connection: PageConnection) =>
      (channel: string, ...args: unknown[]) =>
        connection.invoke(channel, args),
  },
};

export type Bridge = Connected<typeof bridgeTable>;

export const createBridge = (connection: PageConnection): Bridge => connect(bridgeTable, connection);
