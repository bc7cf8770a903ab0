import { appChannels, contextMenuChannels, themeChannels } from './app';
import { envChannels } from './env';
import { documentTextChannels, fileChannels, fileMenuChannels, fileWatcherChannels } from './files';
import { logChannels, processChannels } from './log';
import { activeDirectoryChannels, activeTabChannels, pathChannels, projectLockChannels } from './projects';
import { settingsChannels } from './settings';
import { panelTabChannels, projectChannels, sidebarChannels, tabContentChannels } from './state';
import { variablesChannels } from './variables';
import { unsavedChannels, unsavedReplyPrefixes, windowChannels } from './window';

/** Every channel between core and pages, by group; the core has one registrar a group. */
export const channelGroups = {
  window: windowChannels,
  unsaved: unsavedChannels,
  log: logChannels,
  process: processChannels,
  settings: settingsChannels,
  app: appChannels,
  contextMenu: contextMenuChannels,
  theme: themeChannels,
  env: envChannels,
  variables: variablesChannels,
  documentText: documentTextChannels,
  file: fileChannels,
  fileMenu: fileMenuChannels,
  fileWatcher: fileWatcherChannels,
  activeDirectory: activeDirectoryChannels,
  projectLock: projectLockChannels,
  activeTab: activeTabChannels,
  path: pathChannels,
  project: projectChannels,
  panelTab: panelTabChannels,
  tabContent: tabContentChannels,
  sidebar: sidebarChannels,
};

/** Channels whose name ends with an id: of a request that they answer, or of a session. */
export const channelFamilies = { ...unsavedReplyPrefixes };
export type ChannelFamilies = typeof channelFamilies;

type AllOf<Groups> = Groups[keyof Groups] extends infer Group
  ? (Group extends unknown ? (all: Group) => void : never) extends (all: infer All) => void
    ? All
    : never
  : never;

export type Channels = AllOf<typeof channelGroups>;
export const channels = Object.assign({}, ...Object.values(channelGroups)) as Channels;

export * from './app';
export * from './env';
export * from './files';
export * from './log';
export * from './projects';
export * from './settings';
export * from './state';
export * from './variables';
export * from './window';
