import { settingsTable } from '@pelmor/contract';

const SYSTEM_DEFAULT_FONT = settingsTable.appearance.font_family.default;
export const PROPORTIONAL_FONTS = ['Inter'];
/** JetBrains Mono comes with the application, for systems that have none of the others. */
export const MONO_FONT_STACK = '"SF Mono", Monaco, Menlo, "JetBrains Mono", Courier, monospace';
export const DEFAULT_FONT_STACK = `"Inter", ${MONO_FONT_STACK}`;

export const fontStack = (family: string): string =>
  family === SYSTEM_DEFAULT_FONT ? DEFAULT_FONT_STACK : `"${family}", monospace`;

/** The same for code, whose columns only line up when every character is as wide as the next. */
export const codeFontStack = (family: string): string =>
  family === SYSTEM_DEFAULT_FONT || PROPORTIONAL_FONTS.includes(family) ? MONO_FONT_STACK : fontStack(family);
