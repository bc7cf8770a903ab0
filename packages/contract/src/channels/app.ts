import { message, pushed, request } from '../channel';

export interface ProcessMetric {
  type: string;
  /** Working set in kilobytes. */
  memory: number;
  /** Percent of one processor. */
  cpu: number;
}

export interface ThemeSummary {
  id: string;
  name: string;
  type: string;
}

export const appChannels = {
  'open-external': message<[url: string]>(),
  'app:getUserDataPath': request<() => string>(),
  'get-app-version': request<() => string>(),
  'app:metrics': request<() => ProcessMetric[]>(),
  'menu:newFile': request<() => void>(),
  'menu:openFolder': request<() => void>(),
  'menu:save': request<() => void>(),
  'menu:closeProject': request<() => void>(),
  'menu:toggleExplorer': request<() => void>(),
  'menu:toggleTerminal': request<() => void>(),
  'menu:reload': request<() => void>(),
  'menu:forceReload': request<() => void>(),
  'menu:resetZoom': request<() => void>(),
  'menu:zoomIn': request<() => void>(),
  'menu:zoomOut': request<() => void>(),
  'menu:toggleFullScreen': request<() => void>(),
  'menu:toggleDevTools': request<() => void>(),
  'menu:quit': request<() => void>(),
  'file-menu-command': pushed<[chosen: { command: string; data?: unknown }]>(),
  'menu:new-file': pushed(),
  'menu:open-settings': pushed(),
  'menu:check-updates': pushed(),
  'menu:toggle-explorer': pushed(),
  'menu:toggle-terminal': pushed(),
  'menu:find': pushed(),
  'menu:show-about': pushed(),
  'menu:open-welcome': pushed(),
  'menu:show-getting-started': pushed(),
  'menu:show-tips': pushed(),
  'menu:open-changelog': pushed(),
  'menu:open-documentation': pushed(),
  'menu:open-logs': pushed(),
  'menu:clear-recent': pushed(),
};

export const contextMenuChannels = {
  'show-editor-context-menu': message<[position: { x: number; y: number }]>(),
  'show-editor-copy-context-menu': message<[request: { x: number; y: number; selectedText: string }]>(),
};

export const themeChannels = {
  'themes:list': request<() => ThemeSummary[]>(),
  'themes:load': request<(id: string) => Record<string, unknown> | null>(),
  'themes:sync': request<() => { success: boolean; error?: string }>(),
};
