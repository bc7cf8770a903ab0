export const SYSTEM_DEFAULT_FONT = 'System Default';
export const FONT_FAMILIES = [
  SYSTEM_DEFAULT_FONT,
  'Inconsolata',
  'Geist Mono',
  'JetBrains Mono',
  'Fira Code',
  'Inter',
];
export const PROPORTIONAL_FONTS = ['Inter'];
export const MONO_FONT_STACK = '"SF Mono", Monaco, Menlo, Courier, monospace';
export const DEFAULT_FONT_STACK = `"Inter", ${MONO_FONT_STACK}`;

export const fontStack = (family: string): string =>
  family === SYSTEM_DEFAULT_FONT ? DEFAULT_FONT_STACK : `"${family}", monospace`;
