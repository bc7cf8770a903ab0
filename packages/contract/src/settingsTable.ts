import type { ProxyEntry } from './records/settings';

/** One of the user's settings. `fits` says whether a stored value can be used: people edit the settings file, too. */
export interface Setting<Value> {
  default: Value;
  fits: (value: unknown) => boolean;
}
/** `choices` are those that the Settings tab offers, in their order. */
export interface ChoiceSetting<Value> extends Setting<Value> {
  choices: readonly Value[];
}
export interface NumberSetting extends Setting<number> {
  min: number;
  max: number;
}

const flag = (standard: boolean): Setting<boolean> => ({
  default: standard,
  fits: (value) => typeof value === 'boolean',
});

const text = (standard: string): Setting<string> => ({
  default: standard,
  fits: (value) => typeof value === 'string' && value.trim() !== '',
});

const oneOf = <Choice extends string>(
  choices: readonly Choice[],
  standard: NoInfer<Choice>,
): ChoiceSetting<Choice> => ({
  default: standard,
  choices,
  fits: (value) => choices.some((choice) => choice === value),
});

/** A number that the user types. */
const number = (min: number, max: number, standard: number): NumberSetting => ({
  default: standard,
  min,
  max,
  fits: (value) => typeof value === 'number' && value >= min && value <= max,
});

/** A number within the limits, or one of the choices: a 0 beside them switches something off. */
const offered = (min: number, max: number, standard: number, choices: number[]): ChoiceSetting<number> => ({
  default: standard,
  choices,
  fits: (value) => number(min, max, standard).fits(value) || choices.some((choice) => choice === value),
});

const wholeNumbers = (min: number, max: number, standard: number): ChoiceSetting<number> =>
  offered(
    min,
    max,
    standard,
    Array.from({ length: max - min + 1 }, (_, step) => min + step),
  );

/** Every setting that the user can make, by the sections of the settings file, which `default.settings.json` equals. */
export const settingsTable = {
  appearance: {
    theme: text('cursor-dark'),
    font_size: wholeNumbers(10, 20, 14),
    font_family: oneOf(
      ['System Default', 'Inconsolata', 'Geist Mono', 'JetBrains Mono', 'Fira Code', 'Inter'],
      'System Default',
    ),
    ui_font_size: wholeNumbers(10, 16, 13),
    /** Pixels; 0 for no limit. */
    content_width: offered(600, 1400, 860, [600, 700, 760, 820, 860, 920, 1000, 1100, 1200, 1400, 0]),
    separator_alignment: oneOf(['left', 'center', 'right'], 'center'),
    response_panel_position: oneOf(['right', 'bottom'], 'right'),
    code_wrap: flag(false),
  },
  editor: {
    auto_save: flag(false),
    /** Seconds. */
    auto_save_delay: offered(0, 1800, 5, [0, 5, 10, 30, 60, 300, 600, 1800]),
    /** 0 for no limit. */
    code_block_max_lines: offered(25, 500, 50, [25, 50, 100, 200, 500, 0]),
    pending_tabs: flag(false),
    block_overview: flag(false),
  },
  requests: {
    disable_tls_verification: flag(false),
    /** Seconds; 0 for no limit. */
    timeout: offered(0, Number.POSITIVE_INFINITY, 300, [30, 60, 120, 300, 600, 0]),
    follow_redirects: flag(true),
  },
  proxy: {
    enabled: flag(false),
    proxies: { default: [], fits: Array.isArray } as Setting<ProxyEntry[]>,
  },
  terminal: {
    use_nerd_font: flag(false),
    nerd_font_installed: flag(false),
    /** A shell's id or path; empty for the system's. */
    default_shell: text(''),
  },
  updates: { channel: oneOf(['stable', 'early-access'], 'stable') },
  skills: { claude: flag(false), codex: flag(false) },
  cli: { installed: flag(false) },
  /** The default stands in the user's home folder. */
  projects: { default_directory: text('Pelmor') },
  startup: { restore_windows: oneOf(['all', 'last', 'none'], 'all') },
  history: { enabled: flag(false), retention_days: number(1, 90, 2) },
  developer: { system_log: flag(false) },
  ui: {},
};

export type SettingsTable = typeof settingsTable;
