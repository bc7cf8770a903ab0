import type { PushedNames } from '../channel';
import { cliChannels, mcpChannels, skillChannels } from './agents';
import { appChannels, contextMenuChannels, themeChannels } from './app';
import { envChannels } from './env';
import {
  coreExtensionChannels,
  extensionChannels,
  pluginListChannels,
  pluginSettingsChannels,
} from './extensions';
import { documentTextChannels, fileChannels, fileMenuChannels, fileWatcherChannels } from './files';
import { gitBranchChannels, gitChannels, gitRepoChannels } from './git';
import { historyChannels } from './history';
import { logChannels, processChannels } from './log';
import { activeDirectoryChannels, activeTabChannels, pathChannels, projectLockChannels } from './projects';
import {
  grpcChannels,
  requestChannels,
  sessionEvents,
  subscriptionChannels,
  webSocketChannels,
} from './requests';
import { nodeScriptChannels, pythonScriptChannels } from './scripts';
import { searchChannels } from './search';
import { settingsChannels } from './settings';
import {
  duplicateFileEvents,
  panelTabChannels,
  projectChannels,
  renameChannels,
  sidebarChannels,
  tabContentChannels,
} from './state';
import { fontChannels, terminalChannels, terminalStreams, terminalTabChannels } from './terminal';
import { toastChannels, updaterChannels } from './updater';
import { variablesChannels } from './variables';
import { unsavedChannels, unsavedReplyPrefixes, windowChannels } from './window';

/** Every channel between core and pages, by group; the core has one registrar a group. */
export const channelGroups = {
  gitBranch: gitBranchChannels,
  env: envChannels,
  terminal: terminalChannels,
  documentText: documentTextChannels,
  variables: variablesChannels,
  history: historyChannels,
  window: windowChannels,
  unsaved: unsavedChannels,
  log: logChannels,
  process: processChannels,
  settings: settingsChannels,
  font: fontChannels,
  updater: updaterChannels,
  toast: toastChannels,
  file: fileChannels,
  fileMenu: fileMenuChannels,
  fileWatcher: fileWatcherChannels,
  git: gitChannels,
  gitRepo: gitRepoChannels,
  activeDirectory: activeDirectoryChannels,
  projectLock: projectLockChannels,
  activeTab: activeTabChannels,
  pluginList: pluginListChannels,
  pluginSettings: pluginSettingsChannels,
  app: appChannels,
  request: requestChannels,
  webSocket: webSocketChannels,
  grpc: grpcChannels,
  subscription: subscriptionChannels,
  search: searchChannels,
  contextMenu: contextMenuChannels,
  theme: themeChannels,
  cli: cliChannels,
  skill: skillChannels,
  mcp: mcpChannels,
  path: pathChannels,
  pythonScript: pythonScriptChannels,
  nodeScript: nodeScriptChannels,
  coreExtension: coreExtensionChannels,
  project: projectChannels,
  panelTab: panelTabChannels,
  rename: renameChannels,
  tabContent: tabContentChannels,
  sidebar: sidebarChannels,
  extension: extensionChannels,
  terminalTab: terminalTabChannels,
};

/** Events that share their names with channels to the core, and so stand apart. */
const eventGroups = { ...sessionEvents, ...duplicateFileEvents };

/** Channels whose name ends with an id: of the request that they answer, or of a session. */
export const channelFamilies = { ...unsavedReplyPrefixes, ...terminalStreams };
export type ChannelFamilies = typeof channelFamilies;

type AllOf<Groups> = Groups[keyof Groups] extends infer Group
  ? (Group extends unknown ? (all: Group) => void : never) extends (all: infer All) => void
    ? All
    : never
  : never;

export type Channels = AllOf<typeof channelGroups>;
export const channels = Object.assign({}, ...Object.values(channelGroups)) as Channels;

/** All that the core pushes to pages. */
export type Events = Pick<Channels, PushedNames<Channels>> & typeof eventGroups;

export * from './agents';
export * from './app';
export * from './env';
export * from './extensions';
export * from './files';
export * from './git';
export * from './history';
export * from './log';
export * from './projects';
export * from './requests';
export * from './scripts';
export * from './search';
export * from './settings';
export * from './state';
export * from './terminal';
export * from './updater';
export * from './variables';
export * from './window';
