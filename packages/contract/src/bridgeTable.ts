/*
 * Lays out what a page can ask, send and listen to as one nested table whose members still lack a
 * connection. `createBridge` hands the table to `connect`, which walks through it and calls each
 * function with the same `PageConnection`; whatever isn't a function is taken for a further table.
 * So every leaf must be a function that takes the connection first, even one that has no use for
 * it. `askAll` serves requests whose channel is the prefix plus the member's name, and a channel
 * spelled differently, such as `state:reorder-tabs`, needs an `ask` of its own. Both bridge types
 * are derived from the table, so they follow its changes.
 */
import {
  ask,
  askAll,
  type Connected,
  connect,
  type PageConnection,
  type Reading,
  send,
  subscribe,
  subscribeById,
} from './bridge';
import { envMembers, variableMembers } from './members/environment';
import { coreExtensionMembers, extensionMembers } from './members/extensions';
import { fileMembers } from './members/files';
import { gitMembers } from './members/git';
import { ipcMembers, listenBeside, type ReadingIpc } from './members/ipc';
import { requestMembers } from './members/requests';
import type { LogEntry } from './records/log';
import type { RawRequestPayload, SignalState } from './records/request';

/** The whole surface through which a page reaches the core. */
const bridgeTable = {
  // Connecting calls this function, so on the finished bridge `isApp` is the value `true` and not
  // something to call.
  isApp: () => true as const,
  // Read once, when the bridge is made; the page sees a plain string.
  platform: (connection: PageConnection) => connection.platform,
  // Takes away every listener that the connection has on the channel, including those added
  // through other members. To end a single subscription, use the function that `subscribe` gave
  // back.
  removeListener: (connection: PageConnection) => (channel: string) => connection.removeAll(channel),
  openExternal: send('open-external'),
  // The listener gets an event object before the link, whereas those of `subscribe` get only what
  // was pushed. Nothing is given back that would end it.
  onLogin: (connection: PageConnection) => (listener: (event: { channel: string }, link: string) => void) => {
    listenBeside(connection)('handle-login', listener);
  },
  sendRequest: ask(
    'send-request',
    (urlForRequest: string, fetchOptions: RawRequestPayload['fetchOptions'], signalState?: SignalState) => [
      { urlForRequest, fetchOptions, signalState },
    ],
  ),
  startSearch: send('search-files:start'),
  cancelSearch: send('search-files:cancel'),
  listDirs: ask('files:dirList'),
  replaceMatch: ask('files:replaceMatch'),
  replaceInFiles: ask('files:replaceInFiles'),
  searchInFile: ask('files:searchInFile'),
  onSearchResult: subscribe('search-files:result'),
  onSearchDone: subscribe('search-files:done'),
  getVersion: ask('get-app-version'),
  checkForUpdates: ask('app:checkForUpdates'),
  onUpdateProgress: subscribe('update:progress'),
  readUpdaterLog: ask('app:readUpdaterLog'),
  getUpdaterLogPath: ask('app:getUpdaterLogPath'),
  menuNewFile: ask('menu:newFile'),
  menuOpenFolder: ask('menu:openFolder'),
  menuSave: ask('menu:save'),
  menuCloseProject: ask('menu:closeProject'),
  menuToggleExplorer: ask('menu:toggleExplorer'),
  menuToggleTerminal: ask('menu:toggleTerminal'),
  menuReload: ask('menu:reload'),
  menuForceReload: ask('menu:forceReload'),
  menuResetZoom: ask('menu:resetZoom'),
  menuZoomIn: ask('menu:zoomIn'),
  menuZoomOut: ask('menu:zoomOut'),
  menuToggleFullScreen: ask('menu:toggleFullScreen'),
  menuToggleDevTools: ask('menu:toggleDevTools'),
  menuQuit: ask('menu:quit'),
  mainwindow: askAll('mainwindow:', 'minimize', 'maximize', 'close', 'closeAndDeleteState', 'isMaximized'),
  themes: askAll('themes:', 'list', 'load', 'sync'),
  userSettings: {
    ...askAll('usersettings:', 'get', 'set', 'reset', 'toggleEarlyAccess'),
    onChange: subscribe('settings:changed'),
  },
  processMonitor: {
    getActive: ask('process:getActive'),
    clearHistory: ask('process:clearHistory'),
    saveExport: ask('process:saveExport'),
    subscribe: subscribe('process:update'),
  },
  env: envMembers,
  variables: variableMembers,
  history: askAll(
    'history:',
    'read',
    'list',
    'readListed',
    'offerListed',
    'readOutlines',
    'append',
    'clear',
    'clearAll',
    'delete',
    'export',
  ),
  files: fileMembers,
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
  directories: { getActive: ask('directory:getActive'), onChange: subscribe('directory:changed') },
  active: askAll('active:', 'getDocument'),
  path: askAll('path:', 'toRelative', 'toAbsolute', 'findProjectRoot'),
  dialog: askAll('dialog:', 'openFile', 'showMessageBox'),
  autosave: askAll('autosave:', 'save', 'load', 'delete'),
  project: {
    ...askAll('project:', 'getLocked', 'setLocked', 'isPathInsideLocked'),
    onLockedChanged: subscribe('project:locked-changed'),
  },
  fileLink: askAll('fileLink:', 'exists'),
  pelmor: {
    getDocuments: ask('pelmor-wrapper:getDocuments'),
    getBlockContent: ask('pelmor-wrapper:getBlockContent'),
  },
  utils: {
    pathJoin: ask('utils:pathJoin'),
    openExternalUrl: send('open-external'),
    // Answers at once from the connection, without a channel or a promise.
    getPathForFile: (connection: PageConnection) => (file: unknown) => connection.pathForFile(file),
  },
  editor: {
    showContextMenu: send('show-editor-context-menu'),
    showCopyContextMenu: send('show-editor-copy-context-menu'),
  },
  git: gitMembers,
  logger: {
    ...askAll('logger:', 'getLogs', 'filterLogs', 'getStats', 'clearLogs', 'exportLogs'),
    /** Only entries that are added from now on. */
    subscribe: (connection: PageConnection) => (listener: (entry: LogEntry) => void) => {
      // Goes out at each subscription, before the listener is added, so two subscribers send it
      // twice. The function given back only takes the listener off and tells the core nothing.
      connection.send('logger:subscribe', []);
      // `subscribe` gives a member that isn't connected yet, so it is called with the connection
      // here, as `connect` would do for an entry of the table.
      return subscribe('logger:logAdded')(connection)(listener);
    },
  },
  request: requestMembers,
  script: askAll('script:', 'executePython', 'executeNode'),
  terminal: {
    ...askAll('terminal:', 'attachOrCreate', 'new', 'listShells', 'switchShell'),
    sendInput: send('terminal:sendInput'),
    resize: send('terminal:resize'),
    drawn: send('terminal:drawn'),
    paste: send('terminal:paste'),
    detach: send('terminal:detach'),
    onOutput: subscribeById('terminal:output:'),
    onExit: subscribeById('terminal:exit:'),
  },
  fonts: askAll('fonts:', 'install', 'uninstall', 'getPath', 'getAsBase64'),
  plugins: {
    // A failed request gives an empty list, so callers can't tell it from having no plugins.
    // Whoever needs the error can invoke `plugins:list` through `ipc`, which rejects.
    get: (connection: PageConnection) => () => ask('plugins:list')(connection)().catch((): string[] => []),
  },
  pluginSettings: {
    ...askAll('pluginSettings:', 'get', 'getAll', 'set', 'delete'),
    onChanged: subscribe('pluginSettings:changed'),
  },
  extensions: extensionMembers,
  coreExtensions: coreExtensionMembers,
  cli: askAll('cli:', 'isInstalled', 'comesWithPackage', 'install', 'uninstall', 'showInstructions'),
  skills: askAll('skills:', 'setClaude', 'setCodex'),
  mcp: askAll('mcp:', 'initialize', 'disable', 'status'),
  ipc: ipcMembers,
};

/**
 * Each member stands here as what it gives once connected: `platform` is a string, `listDirs` a
 * function that returns a promise.
 */
export type Bridge = Connected<typeof bridgeTable>;
/** For calls that may go out at any time: a change needs a bridge that knows the project it was begun in. */
export type ReadingBridge = Omit<Reading<typeof bridgeTable>, 'ipc'> & { ipc: ReadingIpc };

/**
 * Each call builds a new set of members, tied to the connection it was given. With one from
 * `withScope`, requests and messages carry the scope of the moment they are made, as the members
 * reach the core through that connection alone.
 */
export const createBridge = (connection: PageConnection): Bridge => connect(bridgeTable, connection);
