export interface ProxyEntry {
  id: string;
  name: string;
  host: string;
  port: number;
  auth: boolean;
  username?: string;
  password?: string;
  excludedDomains?: string[];
}

/** One JSON object of sections; keys that no part of the application knows are kept. */
export interface UserSettings {
  appearance: {
    theme?: string;
    font_size?: number;
    font_family?: string;
    ui_font_size?: number;
    content_width?: number;
    separator_alignment?: 'left' | 'center' | 'right';
    response_panel_position?: 'right' | 'bottom';
    code_wrap?: boolean;
    [key: string]: unknown;
  };
  editor: {
    auto_save?: boolean;
    auto_save_delay?: number;
    code_block_max_lines?: number;
    pending_tabs?: boolean;
    block_overview?: boolean;
    [key: string]: unknown;
  };
  requests?: {
    timeout?: number;
    disable_tls_verification?: boolean;
    follow_redirects?: boolean;
    [key: string]: unknown;
  };
  proxy?: { enabled?: boolean; activeProxyId?: string; proxies: ProxyEntry[]; [key: string]: unknown };
  terminal?: {
    use_nerd_font?: boolean;
    nerd_font_installed?: boolean;
    default_shell?: string;
    [key: string]: unknown;
  };
  updates?: { channel?: 'stable' | 'early-access'; last_run_version?: string; [key: string]: unknown };
  skills?: { claude?: boolean; codex?: boolean; [key: string]: unknown };
  cli?: { installed?: boolean; installedVersion?: string; declinedVersion?: string; [key: string]: unknown };
  projects?: { default_directory?: string; [key: string]: unknown };
  startup?: { restore_windows?: 'all' | 'last' | 'none'; [key: string]: unknown };
  history?: { enabled?: boolean; retention_days?: number; [key: string]: unknown };
  developer?: { system_log?: boolean; [key: string]: unknown };
  activity?: { first_seen?: string; last_active?: string; install_code?: boolean; [key: string]: unknown };
  plugins?: { seen_community?: string[]; [key: string]: unknown };
  ui?: Record<string, unknown>;
  [section: string]: unknown;
}

/** Part of the settings; a key that is present without a value is removed. */
export type UserSettingsPatch = { [Section in keyof UserSettings]?: Partial<UserSettings[Section]> };

/** What windows read at their start, apart from the user's settings. */
export interface AppThemeSettings {
  theme: string;
  [key: string]: unknown;
}
