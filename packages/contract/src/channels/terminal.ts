import { message, pushed, request } from '../channel';

/** A shell that a terminal can run. */
export interface ShellProfile {
  id: string;
  name: string;
  path: string;
  args: string[];
}

export interface ShellList {
  shells: ShellProfile[];
  /** The shell that new terminals start in. */
  defaultId: string;
  /** The user's setting; empty when there is none. */
  configured: string;
}

export interface TerminalAttachRequest {
  tabId?: string;
  cwd?: string;
  cols: number;
  rows: number;
}

export interface TerminalAttachResult {
  id: string;
  /** What a running session has put out so far. */
  buffer: string;
  isNew: boolean;
  /** The shell that runs; the default may have changed since it started. */
  shellId: string;
  /** Only of a new session: why it runs another shell than the one asked for, or empty. */
  notice?: string;
}

/** Answered from the very start, before calls are timed. */
export const terminalChannels = {
  'terminal:listShells': request<(refresh?: boolean) => ShellList>(),
  'terminal:attachOrCreate': request<(request: TerminalAttachRequest) => TerminalAttachResult>(),
  'terminal:switchShell': request<(tabId: string, shell: string) => { title: string }>(),
  'terminal:kill': request<(id: string) => true>(),
  'terminal:sendInput': message<[input: { id: string; data: string }]>(),
  'terminal:resize': message<[size: { id: string; cols: number; rows: number }]>(),
  /** The page has drawn this many more characters. The shell is paused while too many are not. */
  'terminal:drawn': message<[id: string, length: number]>(),
  /** Pastes into what has the focus: a page that reads the clipboard itself makes the browser ask. */
  'terminal:paste': message<[]>(),
  'terminal:detach': message<[id: string]>(),
};

export const terminalTabChannels = {
  'terminal:new':
    request<(panelId: string, shell?: string) => { panelId: string; tabId: string; cwd: string }>(),
};

/** Each name ends with the session's id. */
export const terminalStreams = {
  'terminal:output:': pushed<[text: string]>(),
  /** `failure`: what it said, when it ended before anybody typed into it. */
  'terminal:exit:': pushed<[exit: { exitCode: number; signal?: number; failure?: string }]>(),
};

export const fontChannels = {
  'fonts:install': request<() => { success: boolean; alreadyInstalled?: boolean; error?: string }>(),
  'fonts:uninstall': request<() => { success: boolean; error?: string }>(),
  'fonts:getPath': request<() => string | null>(),
  'fonts:getAsBase64': request<(fileName: string) => string | null>(),
};
