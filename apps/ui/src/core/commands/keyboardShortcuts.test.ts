/*
 * Checks which key presses meet a shortcut, and how a written combination is split and named on
 * each platform.
 */
import { expect, test } from 'vitest';
import { keyName, splitKeyCombo } from '../elements/splitKeyCombo';
import { matchesShortcut, pressOf } from './keyboardShortcuts';

/**
 * `KeyP` gives the key `P`; tests of other layouts put their own `key` over it.
 */
const press = (code: string, ...held: string[]) => ({
  code,
  key: code.slice(3),
  altKey: held.includes('Alt'),
  ctrlKey: held.includes('Ctrl'),
  metaKey: held.includes('Meta'),
  shiftKey: held.includes('Shift'),
});

test('a shortcut is met by exactly its modifiers', () => {
  expect(matchesShortcut('CommandPaletteCommands', press('KeyP', 'Ctrl', 'Shift'))).toBe(true);
  // One modifier too many is as wrong as one too few.
  expect(matchesShortcut('CommandPaletteCommands', press('KeyP', 'Ctrl', 'Shift', 'Alt'))).toBe(false);
  expect(matchesShortcut('CommandPaletteFiles', press('KeyP', 'Ctrl', 'Shift'))).toBe(false);
  expect(matchesShortcut('FindPrev', pressOf('FindPrev'))).toBe(true);
});

// A Latin letter counts by what it types, so the French `z` in the place of W closes nothing. `ц`
// is no Latin letter, and there the place of the key decides.
test.each([
  { layout: 'French', code: 'KeyW', key: 'z', closes: false },
  { layout: 'French', code: 'KeyZ', key: 'w', closes: true },
  { layout: 'Russian', code: 'KeyW', key: 'ц', closes: true },
])('Ctrl+$key on a $layout layout closes the tab: $closes', ({ code, key, closes }) => {
  expect(matchesShortcut('CloseTab', { ...press(code, 'Ctrl'), key })).toBe(closes);
});

// Each row has the combination, then its key names on macOS, then those elsewhere.
test.each([
  ['Mod+Shift+K', ['Mod', 'Shift', 'K'], ['Mod', 'Shift', 'K']],
  ['⌘⇧↑', ['⌘', '⇧', '↑'], ['Ctrl', 'Shift', '↑']],
  ['⌘Enter', ['⌘', 'Enter'], ['Ctrl', 'Enter']],
  ['⌫', ['⌫'], ['Backspace']],
])('%s is the keys %j', (combo, onMac, elsewhere) => {
  const keys = splitKeyCombo(combo);
  expect(keys.map((key) => keyName(key, true))).toEqual(onMac);
  expect(keys.map((key) => keyName(key, false))).toEqual(elsewhere);
});
