import {
  ask,
  askAll,
  type Connected,
  connect,
  hear,
  type Listener,
  type PageConnection,
  tell,
  tellAbout,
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
  files: {
    ...askAll(
      'files:',
      'getFiles',
      'tree',
      'expandDir',
      'expandDirAll',
      'flatList',
      'flatListCloseSession',
      'read',
      'readBlob',
      'readChunk',
      'write',
      'appendChunk',
      'create',
      'createDirectory',
      'getDirectoryExist',
      'getFileExist',
      'delete',
      'rename',
      'move',
      'moveForce',
      'drop',
      'dropFolder',
      'deleteDirectory',
      'bulkDelete',
      'deleteItems',
      'revealInFinder',
      'getPelmFiles',
      'listDir',
      'stat',
      'hash',
      'resolveInheritedChain',
      'createInheritedConfig',
    ),
    createPelm: ask('files:create-pelm'),
    createProjectDirectory: ask('files:create-new-project'),
    bootstrapProject: ask('files:bootstrap-project'),
    createPlayground: ask('files:create-playground'),
    scanProjectSetup: ask('files:scan-project-setup'),
    showFileContextMenu: tell('show-file-context-menu'),
    showBulkDeleteMenu: tell('show-bulk-delete-menu'),
    setTreeFocusState: tell('filetree:focus-state'),
    onPluginFileContextAction: hear('plugin:file-context-action'),
    onFileMenuCommand: hear('file-menu-command', ({ command, data }): [command: string, data: unknown] => [
      command,
      data,
    ]),
    onReferencesUpdated: hear('files:referencesUpdated'),
    onSaveUnsavedForPaths: hear('files:saveUnsavedForPaths'),
    acknowledgeUnsavedSaved: tellAbout('files:unsavedSavedAck:'),
    replyUnsavedTabs: tellAbout('files:unsavedTabsReply:'),
  },
  state: {
    ...askAll(
      'state:',
      'get',
      'getPanelTabs',
      'getProjects',
      'openProject',
      'setActiveProject',
      'removeProjectFromList',
      'emptyActiveProject',
      'addPanelTab',
      'activatePanelTab',
      'closePanelTab',
      'closePanelTabs',
      'renameFile',
      'getOnboarding',
      'updateOnboarding',
      'duplicatePanelTab',
      'reloadPanelTab',
      'promotePendingTab',
    ),
    reorderTabs: ask('state:reorder-tabs'),
  },
  tab: askAll('tab:', 'getContent', 'activate', 'add', 'getActiveTab'),
  sidebar: askAll('sidebar:', 'getTabs', 'activateTab', 'registerSidebarTab', 'setHistoryEnabled'),
  settings: askAll('settings:', 'get'),
  directories: { getActive: ask('directory:getActive'), onChange: hear('directory:changed') },
  active: askAll('active:', 'getDocument'),
  path: askAll('path:', 'toRelative', 'toAbsolute', 'findProjectRoot'),
  dialog: askAll('dialog:', 'openFile', 'showMessageBox'),
  autosave: askAll('autosave:', 'save', 'load', 'delete'),
  project: {
    ...askAll('project:', 'getLocked', 'setLocked', 'isPathInsideLocked'),
    onLockedChanged: hear('project:locked-changed'),
  },
  fileLink: askAll('fileLink:', 'exists'),
  pelmor: {
    getDocuments: ask('pelmor-wrapper:getDocuments'),
    getBlockContent: ask('pelmor-wrapper:getBlockContent'),
  },
  utils: {
    pathJoin: ask('utils:pathJoin'),
    openExternalUrl: tell('open-external'),
    getPathForFile: (connection: PageConnection) => (file: unknown) => connection.pathForFile(file),
  },
  editor: {
    showContextMenu: tell('show-editor-context-menu'),
    showCopyContextMenu: tell('show-editor-copy-context-menu'),
  },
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
