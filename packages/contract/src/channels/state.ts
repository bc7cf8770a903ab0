import { change, pushed, request } from '../channel';
import type { CreatedEntry, RenameResult } from '../records/files';
import type { AppThemeSettings } from '../records/settings';
import type { ArrivedDraft, DraftOrigin, TabContent, TextPiece } from '../records/tabContent';
import type { PanelTab, SidebarId, SidebarTab, WindowAppState } from '../records/windowState';

export interface TabAddress {
  panelId: string;
  tabId: string;
}

export interface AddedTab {
  tabId: string;
  alreadyExists: boolean;
  /** Only of a new tab. */
  panelId?: string;
}

/** A tab or sidebar tab that a plugin brings; `id` is the key under which it registered it. */
export interface PluginTabRequest {
  id: string;
  title: string;
  extensionId: string;
}

export const projectChannels = {
  'state:get': request<() => WindowAppState>(),
  /** Nothing when another window shows the chosen folder and came forward, or the user has gone on to another project. */
  'state:openProject': request<(defaultPath?: string) => string | undefined>(),
  /** False in the same cases. */
  'state:setActiveProject': request<(path: string) => boolean>(),
  'state:emptyActiveProject': request<() => boolean>(),
  'state:removeProjectFromList': request<(path: string) => void>(),
  'state:getProjects': request<() => { projects: string[]; activeProject: string | null }>(),
  'state:getOnboarding': request<() => boolean>(),
  'state:updateOnboarding': request<(started: boolean) => WindowAppState>(),
  'settings:get': request<() => AppThemeSettings>(),
  'folder:opened': pushed<[folder: { path: string }]>(),
};

export const panelTabChannels = {
  'state:getPanelTabs':
    request<(panelId: string) => { tabs: PanelTab[] | null; activeTabId: string | null }>(),
  /** Adds without activating. `project` is the one whose file the user chose: the window may show the next by now. */
  'state:addPanelTab': request<(panelId: string, tab: PanelTab, project?: string) => AddedTab>(),
  'state:activatePanelTab': request<(panelId: string, tabId: string) => TabAddress>(),
  'state:promotePendingTab': request<(panelId: string, tabId: string) => TabAddress>(),
  'state:reorder-tabs': request<(panelId: string, tabs: PanelTab[]) => void>(),
  'state:reloadPanelTab': request<(panelId: string, tabId: string) => TabAddress>(),
  'state:closePanelTab':
    request<
      (
        panelId: string,
        tabId: string,
        unsavedContent?: string,
        /** As for `files:write`. */
        loadedHash?: string,
      ) => Partial<TabAddress> & { canceled?: true }
    >(),
  'state:closePanelTabs':
    request<
      (
        panelId: string,
        tabs: { tabId: string; unsavedContent?: string; loadedHash?: string }[],
      ) => { panelId: string; closedTabs: TabAddress[]; canceledTabs: TabAddress[]; allClosed: boolean }
    >(),
  'state:duplicatePanelTab': request<(panelId: string, tabId: string) => TabAddress>(),
  'tab:add': request<(panelId: string, tab: PluginTabRequest) => TabAddress & { alreadyExists?: boolean }>(),
  'tab:activate': request<(panelId: string, tabId: string) => TabAddress>(),
  'tab:getActiveTab': request<() => PanelTab | null>(),
  'fileLink:open': request<(path: string, title?: string) => { tabId: string; opened: boolean }>(),
  'fileLink:exists': request<(path: string) => boolean>(),
  /** Null when no file is there. */
  'fileLink:size': request<(path: string) => number | null>(),
  'file:newTab': pushed<[added: { tab: PanelTab }]>(),
};

export const renameChannels = {
  'state:renameFile': change<(oldPath: string, newName: string) => RenameResult>(),
  'file:duplicate': change<(path: string, newName: string) => RenameResult>(),
};
export const duplicateFileEvents = {
  'file:duplicate': pushed<[copy: CreatedEntry]>(),
};

export const tabContentChannels = {
  'tab:getContent': request<(tab: PanelTab) => TabContent>(),
  'autosave:save':
    request<(tabId: string, content: string, origin?: DraftOrigin, piece?: TextPiece) => { success: true }>(),
  'autosave:load': request<(tabId: string) => { content: string | null } & DraftOrigin>(),
  'autosave:delete': request<(tabId: string) => { success: true }>(),
  /** Before the page hears of their tabs. */
  'drafts:arrived': pushed<[drafts: ArrivedDraft[]]>(),
};

export const sidebarChannels = {
  'sidebar:getTabs': request<(sidebarId: SidebarId) => { tabs: SidebarTab[]; activeTabId: string | null }>(),
  'sidebar:activateTab':
    request<(sidebarId: SidebarId, tabId: string) => { sidebarId: SidebarId; tabId: string }>(),
  'sidebar:registerSidebarTab':
    request<
      (
        sidebarId: SidebarId,
        tab: PluginTabRequest,
      ) => { sidebarId: SidebarId; tabId: string; alreadyExists?: boolean }
    >(),
  'sidebar:setHistoryEnabled': request<(enabled: boolean) => { success: boolean }>(),
};
