/*
 * Builds a new settings object in which each checked field holds a usable value, leaving the one
 * passed in as it was. Small checkers each take an unknown value and return it or a fallback, and
 * sanitizeUserSettings applies them section by section. Fields without a check pass through
 * unchanged. Proxies are the exception to the fallback rule: a broken entry is dropped, since no
 * default could stand in for it.
 */
import type { ProxyEntry, UserSettings } from '@pelmor/contract';
import { FONT_FAMILIES, SYSTEM_DEFAULT_FONT } from './fonts';

/**
 * Both ends of a range are valid. Where 0 is also allowed outside the range, zeroOrIn is used in
 * place of numberIn.
 */
export const settingsLimits = {
  fontSize: { min: 10, max: 20 },
  uiFontSize: { min: 10, max: 16 },
  /** Seconds. */
  autoSaveDelay: { min: 0, max: 1800 },
  codeBlockLines: { min: 25, max: 500 },
  /** Pixels. */
  contentWidth: { min: 600, max: 1400 },
  retentionDays: { min: 1, max: 90 },
};
export const DEFAULT_PROJECTS_FOLDER = 'Pelmor';

type Section = Record<string, unknown>;

/**
 * Arrays and null also have the type 'object', so both are ruled out by hand.
 */
const isSection = (value: unknown): value is Section =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
const isText = (value: unknown): value is string => typeof value === 'string';
/**
 * Only undefined counts as absent; null still goes to the check, and isText turns it down.
 */
const orAbsent = (value: unknown, check: (value: unknown) => boolean) => value === undefined || check(value);

/**
 * A number out of range gets the fallback and isn't clamped: a font size of 25 becomes 14, not 20.
 * NaN fails both comparisons and so falls back too, as does a number in a string.
 */
const numberIn = (value: unknown, { min, max }: { min: number; max: number }, fallback: number): number =>
  typeof value === 'number' && value >= min && value <= max ? value : fallback;
/** 0 switches the limit off. */
const zeroOrIn = (value: unknown, limits: { min: number; max: number }, fallback: number): number =>
  value === 0 ? 0 : numberIn(value, limits, fallback);
/**
 * Anything but true itself, such as 1 or 'true', counts as false.
 */
const flag = (value: unknown): boolean => value === true;
const oneOf = <Choice extends string>(value: unknown, choices: readonly Choice[], fallback: Choice): Choice =>
  choices.find((choice) => choice === value) ?? fallback;

/**
 * One bad field rejects the whole entry. For the port, the fallback 0 lies below the range and so
 * marks a failure: 8080 comes back as itself and passes, 70000 comes back as 0 and fails.
 */
function isProxy(entry: unknown): entry is ProxyEntry {
  if (!isSection(entry)) return false;
  const { id, name, host, port, auth, username, password, excludedDomains } = entry;
  return (
    isText(id) &&
    isText(name) &&
    isText(host) &&
    numberIn(port, { min: 1, max: 65_535 }, 0) !== 0 &&
    typeof auth === 'boolean' &&
    orAbsent(username, isText) &&
    orAbsent(password, isText) &&
    orAbsent(excludedDomains, (list) => Array.isArray(list) && list.every(isText))
  );
}

function sanitizeProxy(proxy: unknown): UserSettings['proxy'] {
  if (!isSection(proxy)) return { enabled: false, proxies: [] };
  const proxies = Array.isArray(proxy.proxies) ? proxy.proxies.filter(isProxy) : [];
  // The active id is taken out of the rest, or the spread would bring back an id whose proxy has
  // just been dropped. It returns only when a remaining proxy has it; otherwise false is spread,
  // which adds nothing.
  const { activeProxyId, ...rest } = proxy;
  const isKnown = proxies.some(({ id }) => id === activeProxyId);
  return { ...rest, proxies, ...(isKnown && isText(activeProxyId) && { activeProxyId }) };
}

/** Puts a default wherever a value is missing, of the wrong type or out of range. */
export function sanitizeUserSettings(settings: UserSettings): UserSettings {
  // These two sections are read directly and must be present. The others may be missing or
  // malformed: they become {}, so their checked fields get the defaults.
  const { appearance, editor } = settings;
  const section = (name: string): Section => (isSection(settings[name]) ? settings[name] : {});
  const [requests, terminal, updates, cli] = ['requests', 'terminal', 'updates', 'cli'].map(section);
  const [projects, history, developer] = ['projects', 'history', 'developer'].map(section);
  // A blank folder name gives the default; any other text is kept as it is, outer spaces included.
  const folder = projects?.default_directory;
  // In each section the incoming values are spread first and the checked ones follow, so that the
  // checked ones win. disable_tls_verification stands before its spread and is therefore only a
  // default for a missing value. The auto-save delay is checked only while auto_save is on.
  return {
    ...settings,
    appearance: {
      ...appearance,
      font_size: numberIn(appearance.font_size, settingsLimits.fontSize, 14),
      font_family: oneOf(appearance.font_family, FONT_FAMILIES, SYSTEM_DEFAULT_FONT),
      ui_font_size: numberIn(appearance.ui_font_size, settingsLimits.uiFontSize, 13),
      content_width: zeroOrIn(appearance.content_width, settingsLimits.contentWidth, 860),
      separator_alignment: oneOf(appearance.separator_alignment, ['left', 'center', 'right'], 'center'),
      response_panel_position: oneOf(appearance.response_panel_position, ['right', 'bottom'], 'right'),
    },
    editor: {
      ...editor,
      ...(editor.auto_save && {
        auto_save_delay: numberIn(editor.auto_save_delay, settingsLimits.autoSaveDelay, 5),
      }),
      code_block_max_lines: zeroOrIn(editor.code_block_max_lines, settingsLimits.codeBlockLines, 50),
      pending_tabs: flag(editor.pending_tabs),
    },
    requests: {
      disable_tls_verification: false,
      ...requests,
      timeout: numberIn(requests?.timeout, { min: 0, max: Number.POSITIVE_INFINITY }, 300),
    },
    proxy: sanitizeProxy(settings.proxy),
    terminal: {
      ...terminal,
      use_nerd_font: flag(terminal?.use_nerd_font),
      nerd_font_installed: flag(terminal?.nerd_font_installed),
      default_shell: isText(terminal?.default_shell) ? terminal.default_shell : '',
    },
    updates: { ...updates, channel: oneOf(updates?.channel, ['stable', 'early-access'], 'stable') },
    cli: { ...cli, installed: flag(cli?.installed) },
    projects: {
      ...projects,
      default_directory: isText(folder) && folder.trim() ? folder : DEFAULT_PROJECTS_FOLDER,
    },
    history: {
      ...history,
      enabled: flag(history?.enabled),
      retention_days: numberIn(history?.retention_days, settingsLimits.retentionDays, 2),
    },
    developer: { ...developer, system_log: flag(developer?.system_log) },
  };
}
