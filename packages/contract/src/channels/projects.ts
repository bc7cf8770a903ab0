import { pushed, request } from '../channel';
import type { ActiveStateTab } from '../records/activeState';

export const projectLockChannels = {
  'project:getLocked': request<(projectRoot: string) => boolean>(),
  'project:setLocked': request<(projectRoot: string, locked: boolean) => boolean>(),
  'project:isPathInsideLocked': request<(path: string) => boolean>(),
  'project:locked-changed': pushed<[change: { projectRoot: string; locked: boolean }]>(),
};

export const pathChannels = {
  'path:toRelative': request<(from: string, to: string) => string>(),
  'path:toAbsolute': request<(base: string, path: string) => string>(),
  'path:findProjectRoot': request<(filePath: string) => string | null>(),
};

export const activeDirectoryChannels = {
  'directory:getActive': request<() => string | null>(),
  'directory:setActive': request<(path: string) => void>(),
  'active:getDocument': request<() => string | null>(),
  'active:setDocument': request<(filePath: string) => void>(),
  'directory:changed': pushed<[path: string]>(),
};

export const activeTabChannels = {
  'active:getTabs': request<() => ActiveStateTab[]>(),
  'active:addTab': request<(filePath: string) => void>(),
  'active:closeTab': request<(filePath: string) => void>(),
  'active:closeAllTabs': request<() => void>(),
  'active:closeTabsToRight': request<(filePath: string) => void>(),
  'active:closeOtherTabs': request<(filePath: string) => void>(),
  'active:setTabDirty': request<(filePath: string, isDirty: boolean) => void>(),
  'active:activateTab': request<(filePath: string) => void>(),
  'tabs:changed': pushed<[tabs: ActiveStateTab[]]>(),
};
