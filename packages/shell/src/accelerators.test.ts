/*
 * Tables check which pressed keys match an accelerator, how shortcuts are shown, and which ones
 * share a key. The platform is an argument, so both variants run on any machine. The first table
 * spells out its accelerators, while the others read `KEYBOARD_SHORTCUTS` and depend on its
 * entries.
 */
import { KEYBOARD_SHORTCUTS, type ShortcutName } from '@pelmor/contract';
import { expect, test } from 'vitest';
import { acceleratorOf, matchesAccelerator, showAccelerator } from './accelerators';

const press = (key: string, code: string, ...held: string[]) => ({
  key,
  code,
  control: held.includes('control'),
  meta: held.includes('meta'),
  shift: held.includes('shift'),
  alt: held.includes('alt'),
});

// The Cyrillic "т" and "Dead" aren't plain keys, so `code` decides: KeyN gives "n", KeyI gives
// "i". "+" passes with Shift held because the key is a symbol.
test.each([
  ['CmdOrCtrl+N', press('n', 'KeyN', 'control'), false, true],
  ['CmdOrCtrl+N', press('n', 'KeyN', 'control'), true, false],
  ['CmdOrCtrl+N', press('N', 'KeyN', 'control', 'shift'), false, false],
  ['CmdOrCtrl+N', press('т', 'KeyN', 'control'), false, true],
  ['CmdOrCtrl+Plus', press('+', 'Equal', 'control', 'shift'), false, true],
  ['CmdOrCtrl+Shift+BracketRight', press('}', 'BracketRight', 'control', 'shift'), false, true],
  ['CmdOrCtrl+-', press('-', 'Minus', 'control'), false, true],
  ['Option+Cmd+I', press('Dead', 'KeyI', 'meta', 'alt'), true, true],
  ['F11', press('F11', 'F11'), false, true],
  ['F11', press('F11', 'F11', 'shift'), false, false],
])('%s is pressed by %o (macOS %s): %s', (accelerator, pressed, isMac, expected) => {
  expect(matchesAccelerator(accelerator, pressed, isMac)).toBe(expected);
});

// `ToggleCompareBranches` has Shift on macOS only, so it covers an entry with one accelerator per
// platform.
test.each([
  ['CommandPaletteCommands', '⇧⌘P', 'Ctrl+Shift+P'],
  ['ToggleCompareBranches', '⇧⌥⌘D', 'Ctrl+Alt+D'],
  ['SendRequest', '⌘↵', 'Ctrl+Enter'],
  ['BlockMenu', '⌘.', 'Ctrl+.'],
  ['ZoomIn', '⌘+', 'Ctrl++'],
] as const)('%s is shown as %s on macOS and as %s elsewhere', (name, onMac, elsewhere) => {
  expect(showAccelerator(acceleratorOf(name, true), true)).toBe(onMac);
  expect(showAccelerator(acceleratorOf(name, false), false)).toBe(elsewhere);
});

test.each([
  // Ctrl+L is the terminal's and a block menu's, Ctrl+Y redoes in editors.
  { isMac: false, shared: ['Ctrl+L', 'Ctrl+Y'] },
  { isMac: true, shared: [] },
])('no two commands have one key, but $shared (macOS $isMac)', ({ isMac, shared }) => {
  const names = Object.keys(KEYBOARD_SHORTCUTS) as ShortcutName[];
  // Compared as shown, so "CmdOrCtrl+L" and "Ctrl+L" would count as one key off macOS.
  const keys = names.map((name) => showAccelerator(acceleratorOf(name, isMac), isMac));
  // Keeps every repeat after a key's first use, so three commands on one key would list it twice.
  expect(keys.filter((key, index) => keys.indexOf(key) < index).sort()).toEqual(shared);
});
