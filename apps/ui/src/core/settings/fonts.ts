import { settingsTable } from '@pelmor/contract';

const SYSTEM_DEFAULT_FONT = settingsTable.appearance.font_family.default;
const PROPORTIONAL_FONTS = ['Inter'];
/** JetBrains Mono comes with the application, for systems that have none of the others. */
export const MONO_FONT_STACK = '"SF Mono", Monaco, Menlo, "JetBrains Mono", Courier, monospace';
const DEFAULT_FONT_STACK = `"Inter", ${MONO_FONT_STACK}`;

export const fontStack = (family: string): string =>
  family === SYSTEM_DEFAULT_FONT ? DEFAULT_FONT_STACK : `"${family}", monospace`;

export const codeFontStack = (family: string): string =>
  family === SYSTEM_DEFAULT_FONT ? MONO_FONT_STACK : fontStack(family);

/** A terminal's columns only line up when every character is as wide as the next. */
export const terminalFontStack = (family: string): string =>
  PROPORTIONAL_FONTS.includes(family) ? MONO_FONT_STACK : codeFontStack(family);
