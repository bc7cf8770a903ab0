import { settingsTable } from '@pelmor/contract';
import { bridge } from '../bridge';
import { readStored, writeStored } from '../storage';
import { contrastTextColor } from './contrastTextColor';
import { themeCssVariables } from './themeCssVariables';

/** A theme file. `colors` maps the names of `themeCssVariables`, without their dashes, to colours. */
interface Theme {
  id: string;
  type: 'dark' | 'light';
  colors: Record<string, string>;
}

export const DEFAULT_THEME = settingsTable.appearance.theme.default;
const STORAGE_KEY = 'pelmor:last-theme';
const DEFAULT_OF_TYPE = { dark: DEFAULT_THEME, light: 'paper-light' };

let latest = 0;
let shown: string | null = null;

/** The theme that the page had when it was last open. */
export const lastTheme = (): string => readStored(STORAGE_KEY) ?? DEFAULT_THEME;

export const loadThemeList = () => bridge.themes.list();

/** Follows the settings: reads a theme only when it is another one. */
export async function showTheme(id: string): Promise<void> {
  if (id !== shown) await applyTheme(id);
}

/** Makes a theme's colours current. What the theme leaves out comes from the shipped theme of its type. */
export async function applyTheme(id: string): Promise<void> {
  const call = ++latest;
  shown = id;
  const theme = (await loadTheme(id)) ?? (await loadTheme(DEFAULT_THEME));
  if (!theme) return;
  const isWhole = themeCssVariables.every((variable) => theme.colors[variable.slice(2)]);
  const base = isWhole ? null : await loadTheme(DEFAULT_OF_TYPE[theme.type]);
  if (call !== latest) return;
  const root = document.documentElement;
  writeStored(STORAGE_KEY, id);
  root.dataset.themeType = theme.type;
  for (const variable of themeCssVariables) {
    const name = variable.slice(2);
    root.style.setProperty(variable, theme.colors[name] ?? base?.colors[name] ?? '');
  }
  root.style.setProperty('--accent-contrast', contrastTextColor(root.style.getPropertyValue('--accent')));
}

async function loadTheme(id: string): Promise<Theme | null> {
  const file = await bridge.themes.load(id);
  if (!file) return null;
  const colors = typeof file.colors === 'object' && file.colors ? Object.entries(file.colors) : [];
  return {
    id,
    type: file.type === 'light' ? 'light' : 'dark',
    colors: Object.fromEntries(colors.filter(([, colour]) => typeof colour === 'string')),
  };
}
