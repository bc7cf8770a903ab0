/*
 * Checks each shipped theme file for a complete list of colours and for readable text. Every text
 * colour is paired with every surface, a few special pairs are added, and each pair's contrast is
 * computed from the luminance of both.
 */
import { expect, test } from 'vitest';
import { themeCssVariables } from './themeCssVariables';

interface ThemeFile {
  name: string;
  colors: Record<string, string>;
}
const files = import.meta.glob<ThemeFile>('../../../../desktop/themes/*.json', {
  eager: true,
  import: 'default',
});
const themes = Object.values(files).map((theme): [string, ThemeFile] => [theme.name, theme]);
function luminance(colour: string): number {
  // Expects the form #rrggbb: the slices start at 1, 3 and 5, just behind the `#`.
  const channels = [1, 3, 5].map((start) => Number.parseInt(colour.slice(start, start + 2), 16) / 255);
  const [red = 0, green = 0, blue = 0] = channels.map((channel) =>
    channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4,
  );
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(first: string, second: string): number {
  // Sorting makes the order of the arguments irrelevant. White on black gives (1 + 0.05) / (0 +
  // 0.05) = 21, and two equal colours give 1.
  const [darker = 0, lighter = 0] = [luminance(first), luminance(second)].sort((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
}

const surfaces = ['bg-primary', 'ui-panel-bg', 'bg-surface', 'titlebar-bg', 'menu-bg', 'code-bg'];
const texts = [
  'fg-primary',
  'fg-secondary',
  'placeholder-fg',
  'accent',
  'accent-alt',
  'status-success',
  'status-error',
  'status-warning',
  'status-info',
  'http-head',
  'http-options',
  'http-query',
  'syntax-comment',
  'variable-faker-fg',
];
/** Texts on a ground of their own. */
const pairs = [
  ['bg-primary', 'button-primary-bg'],
  ['bg-primary', 'button-danger-bg'],
  ['button-secondary-fg', 'button-secondary-bg'],
  ['fg-primary', 'menu-hover-bg'],
  ['fg-secondary', 'ui-selection-normal'],
  ['editor-fg', 'editor-selection'],
  ['editor-fg', 'editor-findMatch'],
];

test.each(themes)('%s gives every colour, and its texts can be read', (_name, { colors }) => {
  // Arrays are compared in order, so a theme must list its colours in the order of
  // `themeCssVariables`, with none missing or added.
  expect(Object.keys(colors).map((name) => `--${name}`)).toEqual([...themeCssVariables]);
  const onSurfaces = surfaces.flatMap((surface) => texts.map((text) => [text, surface]));
  // Keeps the failing pairs themselves, so that a failed test names them.
  const faint = [...onSurfaces, ...pairs].filter(
    ([text = '', ground = '']) => contrast(colors[text] ?? '', colors[ground] ?? '') < 4.5,
  );
  expect(faint).toEqual([]);
});
