/*
 * Builds the pair of key events that stands for an edit command's shortcut, in the form that the
 * DevTools protocol dispatches.
 */
import type { Protocol } from 'devtools-protocol';
import type { MenuRole } from '../index';

export type EditCommand = Extract<
  MenuRole,
  'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'pasteAndMatchStyle' | 'selectAll'
>;

const isMac = process.platform === 'darwin';
const KEYS: Record<EditCommand, { letter: string; shift?: boolean }> = {
  undo: { letter: 'z' },
  redo: { letter: 'z', shift: true },
  cut: { letter: 'x' },
  copy: { letter: 'c' },
  paste: { letter: 'v' },
  pasteAndMatchStyle: { letter: 'v', shift: true },
  selectAll: { letter: 'a' },
};
/**
 * Modifiers are bits of the protocol: 2 is Ctrl, 4 is Cmd and 8 is Shift. Redo thus carries 4 + 8
 * = 12 on a Mac and 2 + 8 = 10 elsewhere.
 */
const SHIFT = 8;
const MAIN_MODIFIER = isMac ? 4 : 2;

/** A press and a release that carry the command with them. */
export function editKeys(command: EditCommand): Protocol.Input.DispatchKeyEventRequest[] {
  const { letter, shift } = KEYS[command];
  const upper = letter.toUpperCase();
  const key = {
    key: shift ? upper : letter,
    code: `Key${upper}`,
    windowsVirtualKeyCode: upper.charCodeAt(0),
    modifiers: MAIN_MODIFIER + (shift ? SHIFT : 0),
  };
  return [
    { ...key, type: 'rawKeyDown', commands: [command] },
    { ...key, type: 'keyUp' },
  ];
}
