/*
 * Translates the name of a shortcut into the forms that its users need: a check of an event, a
 * press to dispatch, a keymap entry and a label. Each begins with `acceleratorOf` for the current
 * platform.
 */
import type { ShortcutName } from '@pelmor/contract';
import { acceleratorOf, matchesAccelerator, showAccelerator } from '@pelmor/shell/accelerators';
import { isMac } from '../helpers/isMac';

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>;

export function matchesShortcut(name: ShortcutName, event: KeyPress): boolean {
  const { key, code, altKey: alt, ctrlKey: control, metaKey: meta, shiftKey: shift } = event;
  return matchesAccelerator(acceleratorOf(name, isMac), { key, code, alt, control, meta, shift }, isMac);
}

/** A press of these keys, to be dispatched. */
export function pressOf(name: ShortcutName): KeyPress {
  // Settled first, because `CmdOrCtrl` contains both names and would set `ctrlKey` and `metaKey`
  // together. Off macOS, `CmdOrCtrl+Shift+P` becomes `Ctrl+Shift+P`: Ctrl and Shift are held, Meta
  // isn't, and `key` is `p`.
  const keys = acceleratorOf(name, isMac).replace('CmdOrCtrl', isMac ? 'Cmd' : 'Ctrl');
  const code = keys.split('+').at(-1) ?? '';
  return {
    key: code.toLowerCase(),
    code,
    altKey: /Alt|Option/.test(keys),
    ctrlKey: /Ctrl|Control/.test(keys),
    metaKey: keys.includes('Cmd'),
    shiftKey: keys.includes('Shift'),
  };
}

/** For the keymaps of editors: "Mod-Shift-p". */
export const keymapName = (name: ShortcutName): string =>
  acceleratorOf(name, isMac)
    .replace('CmdOrCtrl', 'Mod')
    .replaceAll('+', '-')
    .replace(/[A-Z]$/, (letter) => letter.toLowerCase());

/** "⇧⌘P" on macOS, "Ctrl+Shift+P" elsewhere. */
export const shortcutLabel = (name: ShortcutName): string =>
  showAccelerator(acceleratorOf(name, isMac), isMac);
