import { appChannels, contextMenuChannels, themeChannels } from './app';
import { envChannels } from './env';
import { logChannels, processChannels } from './log';
import { settingsChannels } from './settings';
import { variablesChannels } from './variables';
import { unsavedChannels, windowChannels } from './window';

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
};

type AllOf<Groups> = Groups[keyof Groups] extends infer Group
  ? (Group extends unknown ? (all: Group) => void : never) extends (all: infer All) => void
    ? All
    : never
  : never;

export type Channels = AllOf<typeof channelGroups>;
export const channels = Object.assign({}, ...Object.values(channelGroups)) as Channels;

export * from './app';
export * from './env';
export * from './log';
export * from './settings';
export * from './variables';
export * from './window';
