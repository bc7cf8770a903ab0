/*
 * Turns whatever was stored into complete user settings. Each section of settingsTable is copied
 * and filled with defaults, then two things that the table can't express are settled: the
 * auto-save delay, and the entries and active id of the proxies.
 */
import { isRecord } from './isRecord';
import type { ProxyEntry, UserSettings } from './records/settings';
import { type Setting, settingsTable } from './settingsTable';

type Section = Record<string, Setting<unknown>>;

function sectionOf(settings: object, name: string): Record<string, unknown> {
  const section = (settings as Record<string, unknown>)[name];
  return isRecord(section) ? section : {};
}

const isText = (value: unknown): value is string => typeof value === 'string';
/**
 * An optional field may be missing, but null is no substitute for that.
 */
const orAbsent = (value: unknown, check: (value: unknown) => boolean) => value === undefined || check(value);

function isProxy(entry: unknown): entry is ProxyEntry {
  if (!isRecord(entry)) return false;
  const { id, name, host, port, auth, username, password, excludedDomains } = entry;
  return (
    isText(id) &&
    isText(name) &&
    isText(host) &&
    typeof port === 'number' &&
    port >= 1 &&
    port <= 65_535 &&
    typeof auth === 'boolean' &&
    orAbsent(username, isText) &&
    orAbsent(password, isText) &&
    orAbsent(excludedDomains, (list) => Array.isArray(list) && list.every(isText))
  );
}

/** Puts the default wherever a value is missing, of the wrong type or out of range. Other keys stay. */
export function sanitizeUserSettings(stored: object): UserSettings {
  const sections = Object.entries(settingsTable).map(([name, settings]: [string, Section]) => {
    // The copy keeps the caller's object unchanged when defaults are written below.
    const section = { ...sectionOf(stored, name) };
    for (const [key, { fits, default: standard }] of Object.entries(settings))
      if (!fits(section[key])) section[key] = standard;
    return [name, section];
  });
  const sanitized: UserSettings = { ...stored, ...Object.fromEntries(sections) };
  // Read from the stored object, since the loop above has already put 5 in place of a delay such
  // as 5000.
  const { auto_save_delay } = sectionOf(stored, 'editor');
  // Nobody reads the delay while auto-save is off.
  if (!sanitized.editor.auto_save && typeof auto_save_delay === 'number')
    sanitized.editor.auto_save_delay = auto_save_delay;

  const { activeProxyId, ...proxy } = sanitized.proxy;
  // One bad entry costs only itself. The filter also makes a new list, so the table's default
  // array isn't handed out.
  const proxies = proxy.proxies.filter(isProxy);
  const isKnown = proxies.some(({ id }) => id === activeProxyId);
  // Without a match, spreading false adds nothing, so the key is absent.
  return { ...sanitized, proxy: { ...proxy, proxies, ...(isKnown && { activeProxyId }) } };
}

export const defaultSettings = sanitizeUserSettings({});
