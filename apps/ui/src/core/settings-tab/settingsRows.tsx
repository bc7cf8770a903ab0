/*
 * Defines the rows of the settings tab as data: texts, search words, and either a control or a
 * whole row component. Most controls come from `toggle` and `choice`, which take a section and a
 * key, read the value from the settings they are given and save it back under the same key.
 * Settings that need more than that use a component of their own. The helpers run while
 * `settingsRows` is being built, so the constants they use must be defined above it.
 */
import {
  type ChoiceSetting,
  type Setting,
  type SettingsTable,
  settingsTable,
  type UserSettings,
} from '@pelmor/contract';
import type { ComponentType, ReactNode } from 'react';
import { bridge } from '../bridge';
import { showFailure } from '../elements/showFailure';
import { saveSettings } from '../settings/settingsStore';
import { useSidebarTabsPositionStore } from '../sidebar/useSidebarTabsPositionStore';
import { type RowProps, type RowTexts, ToggleSwitch } from './atoms';
import { Choice, type Option } from './controls/Choice';
import { CommandLineRow } from './controls/CommandLineRow';
import { DefaultDirectoryField } from './controls/DefaultDirectoryField';
import { DefaultShellSelect } from './controls/DefaultShellSelect';
import { HistoryRetentionControl } from './controls/HistoryRetentionControl';
import { NerdFontRow } from './controls/NerdFontRow';
import { SkillRow } from './controls/SkillRow';
import { ThemeRow } from './controls/ThemeRow';

/**
 * A definition holds no state. Its functions get the current settings passed in, so one definition
 * serves all renders.
 */
export interface RowDefinition extends RowTexts {
  /** The search looks here, and not at title and description. */
  search: string;
  /**
   * Gets all settings, so a row can depend on another one, as the retention does on the history
   * being enabled.
   */
  isShown?: (settings: UserSettings) => boolean;
  /**
   * For a control that fits beside the texts. It is a plain function and not a component, so hooks
   * belong in a component that it returns.
   */
  control?: (settings: UserSettings) => ReactNode;
  /** In place of `control`, for a row that shows progress or errors below itself. */
  Row?: ComponentType<RowProps>;
}

type Section = keyof SettingsTable;
/** The keys of a section whose settings are of one kind. */
type KeyOf<Name extends Section, Kind> = keyof {
  /**
   * Renaming a key to `never` drops it from the mapped type, so a misspelt key or one of another
   * kind does not compile. The intersection below also requires the key in the stored settings,
   * which the helpers index with it.
   */
  [Key in keyof SettingsTable[Name] as SettingsTable[Name][Key] extends Kind ? Key : never]: Key;
} &
  keyof UserSettings[Name];

/**
 * Takes section and key when the table is built, and the settings at render. `toggle('history',
 * 'enabled')` saves `{ history: { enabled: value } }` and nothing else of the section. A missing
 * value shows as off.
 */
const toggle =
  <Name extends Section>(section: Name, key: KeyOf<Name, Setting<boolean>>) =>
  (settings: UserSettings) => (
    <ToggleSwitch
      checked={settings[section][key] === true}
      onChange={(value) => saveSettings({ [section]: { [key]: value } })}
    />
  );

/** A drop-down of the setting's choices. `marksDefault` adds "(default)" to the label of one. */
const choice = <Name extends Section, Key extends KeyOf<Name, ChoiceSetting<string | number>>>(
  section: Name,
  key: Key,
  label: (value: UserSettings[Name][Key]) => string,
  { marksDefault = false } = {},
) => {
  type Value = UserSettings[Name][Key] & (string | number);
  // Choices and default come from the shared table, so a new choice there appears here without a
  // change, provided that `label` can name it.
  const { choices, default: standard } = settingsTable[section][key] as ChoiceSetting<Value>;
  // Built once, when the module loads, and shared by all renders. This already calls `label`, so a
  // label function must not use a constant that is defined further down. If 800 were the default
  // of a marked setting in pixels, its option would read "800px (default)" and the others just
  // their size.
  const options = choices.map(
    (value): Option<Value> => [
      value,
      label(value) + (marksDefault && value === standard ? ' (default)' : ''),
    ],
  );
  // Only the value is read at render, so a change from elsewhere shows up with the next settings.
  return (settings: UserSettings) => (
    <Choice
      value={settings[section][key] as Value}
      options={options}
      onChange={(value) => saveSettings({ [section]: { [key]: value } })}
    />
  );
};

/**
 * Passed to `choice` where the user should be able to find the way back to the default.
 */
const MARKED = { marksDefault: true };
const pixels = (size: number) => `${size}px`;
/**
 * 30 gives "30 seconds", 60 "1 minute" and 300 "5 minutes". A value between whole minutes gives a
 * fraction, as 90 gives "1.5 minutes". Callers handle 0 themselves, because it means no delay or
 * no limit there.
 */
const duration = (seconds: number) =>
  seconds < 60 ? `${seconds} seconds` : seconds === 60 ? '1 minute' : `${seconds / 60} minutes`;

/**
 * The position lives in a store of its own and not in the user settings, so neither `choice` nor
 * `saveSettings` fits. It is a component because it reads that store with a hook.
 */
function SidebarTabsPosition(): ReactNode {
  const { position, setPosition } = useSidebarTabsPositionStore();
  return (
    <Choice
      value={position}
      options={[
        ['top', 'Top'],
        ['side', 'Side'],
      ]}
      onChange={setPosition}
    />
  );
}

/**
 * Shared by both skill rows, so a search for either agent finds the two together.
 */
const SKILLS_SEARCH = 'AI skills claude codex pelmor skill enable';

/** By the id of their section. Each control saves its own key only, or two windows would undo each other's changes. */
export const settingsRows: Record<string, RowDefinition[]> = {
  general: [
    {
      title: 'Default project directory',
      description: 'Where Pelmor creates and bootstraps new projects.',
      search: 'Projects Default project directory sample project workspace folder',
      // Hands over just the stored directory; the field itself takes care of editing it.
      control: ({ projects }) => <DefaultDirectoryField stored={projects.default_directory} />,
    },
    {
      title: 'On startup',
      description:
        "Windows to reopen when you launch Pelmor. Windows that aren't reopened are forgotten. Restarts for an update always reopen your open windows.",
      search: 'On startup restore reopen windows session launch',
      control: choice(
        'startup',
        'restore_windows',
        (windows) =>
          ({
            all: 'Reopen all windows',
            last: 'Reopen the last window',
            none: 'Start with a new window',
          })[windows],
        MARKED,
      ),
    },
    {
      title: 'Early Access',
      description: 'Get early access to new features and updates. May be less stable.',
      search: 'Early Access early access new features updates beta',
      // Goes through the bridge instead of `saveSettings`. The switch shows the stored channel, so
      // it does not move on the click alone, and a failed change leaves it where it was and is
      // reported.
      control: ({ updates }) => (
        <ToggleSwitch
          checked={updates.channel === 'early-access'}
          onChange={(enable) =>
            bridge.userSettings
              .toggleEarlyAccess(enable)
              .catch(showFailure('Early Access could not be changed'))
          }
        />
      ),
    },
    {
      title: 'Request History',
      description: 'Record requests and responses in .pelmor/history/.',
      search: 'History Enable history record requests',
      control: toggle('history', 'enabled'),
    },
    {
      title: 'History retention',
      description: 'Days to keep history entries before automatic pruning.',
      search: 'Retention Period days history keep',
      // Hiding the row does not touch the stored number of days, which is there again when the
      // history is switched back on.
      isShown: ({ history }) => history.enabled,
      control: ({ history }) => <HistoryRetentionControl stored={history.retention_days} />,
    },
  ],
  appearance: [
    {
      title: 'Theme',
      description: 'Color theme for the editor.',
      search: 'Theme Choose a color theme for the editor',
      Row: ThemeRow,
    },
    {
      title: 'Editor font size',
      description: 'Code editor font size in pixels.',
      search: 'Editor Font size Code editor font size in pixels',
      control: choice('appearance', 'font_size', pixels),
    },
    {
      title: 'UI font size',
      description: 'Interface font size for panels, sidebar, and labels.',
      search: 'UI Font size Interface font size for panels sidebar and labels',
      control: choice('appearance', 'ui_font_size', pixels),
    },
    {
      title: 'Left panel tabs',
      description: "In a row above the panel, or in a vertical bar beside it, like VS Code's Activity Bar.",
      search: 'Left panel tabs position side top activity bar vertical sidebar',
      // Ignores the settings, because the component reads its own store.
      control: () => <SidebarTabsPosition />,
    },
    {
      title: 'Font family',
      description: 'Monospace font for the editor.',
      search: 'Font family Select a monospace font for the editor',
      // Written out because `choice` makes options of value and label only, while these carry a
      // style as well, which sets the option's font to the family it names. The quotes keep a
      // family name with blanks in one piece, and `monospace` steps in when the font is not
      // installed.
      control: ({ appearance }) => (
        <Choice
          value={appearance.font_family}
          options={settingsTable.appearance.font_family.choices.map(
            (family) => [family, family, { fontFamily: `"${family}", monospace` }] as const,
          )}
          onChange={(font_family) => saveSettings({ appearance: { font_family } })}
        />
      ),
    },
    {
      title: 'Word wrap',
      description: 'Wrap long lines in the editor.',
      search: 'Word Wrap',
      control: toggle('appearance', 'code_wrap'),
    },
    {
      title: 'Content width',
      description: 'Maximum width for document content area.',
      search: 'Content Width Maximum width for document content area',
      control: choice('appearance', 'content_width', (width) => (width ? pixels(width) : 'No limit'), MARKED),
    },
    {
      title: 'Separator alignment',
      description: 'Position of the request separator label.',
      search: 'Separator alignment Request separator position left center right',
      control: choice(
        'appearance',
        'separator_alignment',
        (side) => ({ left: 'Left', center: 'Center', right: 'Right' })[side],
        MARKED,
      ),
    },
  ],
  editor: [
    {
      title: 'Auto save',
      description: 'Automatically persist changes while typing.',
      search: 'Auto save Automatically persist changes while typing',
      control: toggle('editor', 'auto_save'),
    },
    {
      title: 'Auto save delay',
      description: 'How long to wait after typing before saving.',
      search: 'Auto save delay How long to wait after typing before saving changes',
      // The delay has no effect to show while auto save is off, so the row follows that switch. A
      // delay of 0 is a valid choice and is labelled as instant.
      isShown: ({ editor }) => editor.auto_save,
      control: choice('editor', 'auto_save_delay', (delay) =>
        delay ? duration(delay) : 'Instant (every change)',
      ),
    },
    {
      title: 'Code block max lines',
      description:
        'Maximum number of lines a code block expands to before scrolling. Set to Unlimited to always expand fully.',
      search: 'Code block max lines Maximum height code block expand collapse',
      control: choice(
        'editor',
        'code_block_max_lines',
        (lines) => (lines ? `${lines} lines` : 'Unlimited'),
        MARKED,
      ),
    },
    {
      title: 'Block Overview',
      description:
        'Show a collapsible outline panel beside the editor listing all blocks in the current .pelm file, grouped by request section.',
      search: 'Block Overview outline panel blocks requests pelm file',
      control: toggle('editor', 'block_overview'),
    },
    {
      title: 'Pending Tabs',
      description:
        'Single-clicking a file opens it as a pending tab (shown in italics), replaced when you open another file. Double-click to make it permanent.',
      search: 'Pending Tabs preview tab single click file explorer italic',
      control: toggle('editor', 'pending_tabs'),
    },
  ],
  network: [
    {
      title: 'Disable TLS verification',
      description: 'Skip certificate validation for development and local testing.',
      search: 'Disable TLS Verification TLS verification development local testing',
      control: toggle('requests', 'disable_tls_verification'),
    },
    {
      title: 'Follow redirects',
      description:
        'Automatically follow HTTP redirects (3xx). Disable to inspect redirect responses directly.',
      search: 'Follow Redirects redirect 302 301 automatic',
      control: toggle('requests', 'follow_redirects'),
    },
    {
      title: 'Request timeout',
      description: 'Maximum time to wait for a response.',
      search: 'Request Timeout timeout limit seconds minutes',
      control: choice('requests', 'timeout', (limit) => (limit ? duration(limit) : 'No limit')),
    },
  ],
  integrations: [
    {
      title: 'Default shell',
      description:
        "Shell new terminals start in. Pick another for a single terminal from the ▾ next to the terminal's + button.",
      search: 'Default shell terminal bash zsh fish powershell pwsh cmd wsl',
      // The select decides when to report: at once for a listed shell, on leaving the field for a
      // typed path. An empty string is saved like any other value and stands for automatic.
      control: ({ terminal }) => (
        <DefaultShellSelect
          value={terminal.default_shell}
          onChange={(default_shell) => saveSettings({ terminal: { default_shell } })}
        />
      ),
    },
    {
      title: 'Terminal Nerd Font',
      description: 'Use JetBrains Mono Nerd Font for icon support in terminal.',
      search: 'Use Nerd Font terminal font JetBrains Mono icons',
      Row: NerdFontRow,
    },
    {
      title: 'Command Line Interface',
      description: (
        <>
          Install the <code className="font-mono text-text">pelmor</code> command.
        </>
      ),
      search: 'CLI command line terminal pelmor install',
      Row: CommandLineRow,
    },
  ],
  'ai-skills': [
    {
      title: 'Claude Code',
      description: 'Install skill so Claude agents understand .pelm files.',
      search: SKILLS_SEARCH,
      // Adds the agent to the usual row props. Being defined once in the table, the component
      // stays the same between renders; one created during a render would be mounted anew and lose
      // the state of a running change.
      Row: (row) => <SkillRow {...row} agent="claude" />,
    },
    {
      title: 'Codex',
      description: 'Install skill so Codex agents understand .pelm files.',
      search: SKILLS_SEARCH,
      // The agent picks both the bridge call and the key under `skills` that the switch shows.
      Row: (row) => <SkillRow {...row} agent="codex" />,
    },
  ],
  developer: [
    {
      title: 'System Log',
      description: 'Show the System Log tab to inspect IPC calls, git operations, and state changes.',
      search: 'System Log developer process IPC git state',
      control: toggle('developer', 'system_log'),
    },
  ],
};
