// Key combinations as the menus write them, "CmdOrCtrl+Shift+N", matched and shown alike in core and page.
import { KEYBOARD_SHORTCUTS, type ShortcutName } from '@pelmor/contract';

export interface PressedKey {
  key: string;
  code: string;
  meta: boolean;
  control: boolean;
  shift: boolean;
  alt: boolean;
}

export function acceleratorOf(name: ShortcutName, isMac: boolean): string {
  const accelerator = KEYBOARD_SHORTCUTS[name];
  return typeof accelerator === 'string' ? accelerator : accelerator[isMac ? 0 : 1];
}

const NAMES: Record<string, string> = {
  plus: '+',
  space: ' ',
  esc: 'escape',
  return: 'enter',
  del: 'delete',
};

/** What a key means on any layout: Ctrl and the C key copy where the key types another letter, or none. */
export function meaningOf({ key, code }: Pick<PressedKey, 'key' | 'code'>): string {
  const isPlain = key.length > 1 ? key !== 'Dead' : key >= ' ' && key <= '~';
  if (isPlain) return key.toLowerCase();
  return /^(Key|Digit)(.)$/.exec(code)?.[2]?.toLowerCase() ?? key.toLowerCase();
}

/** Exact: one more modifier than the accelerator has, and it is another one. */
export function matchesAccelerator(accelerator: string, pressed: PressedKey, isMac: boolean): boolean {
  const parts = accelerator.toLowerCase().split('+');
  const name = parts.pop() ?? '';
  const key = NAMES[name] ?? name;
  const has = (...names: string[]) => names.some((modifier) => parts.includes(modifier));
  const cmdOrCtrl = has('cmdorctrl');
  return (
    (meaningOf(pressed) === key || pressed.code.toLowerCase() === key) &&
    pressed.control === (has('ctrl', 'control') || (cmdOrCtrl && !isMac)) &&
    pressed.meta === (has('cmd', 'command', 'meta') || (cmdOrCtrl && isMac)) &&
    pressed.alt === has('alt', 'option') &&
    // Whether "+" and its like need Shift depends on the layout.
    (pressed.shift === has('shift') || /^[^a-z0-9]$/.test(key))
  );
}

const SIGNS: Record<string, string> = {
  Plus: '+',
  Period: '.',
  BracketLeft: '[',
  BracketRight: ']',
  ArrowUp: '↑',
  ArrowDown: '↓',
};

/** In the order in which macOS shows them. */
const MAC_SIGNS: Record<string, string> = {
  Shift: '⇧',
  Ctrl: '⌃',
  Control: '⌃',
  Alt: '⌥',
  Option: '⌥',
  Cmd: '⌘',
  CmdOrCtrl: '⌘',
  Enter: '↵',
  Backspace: '⌫',
  Delete: '⌦',
};

/** As the user reads it: "⇧⌘P" on macOS, "Ctrl+Shift+P" elsewhere. */
export function showAccelerator(accelerator: string, isMac: boolean): string {
  const parts = accelerator.split('+').map((part) => SIGNS[part] ?? part);
  if (!isMac) return parts.map((part) => (part === 'CmdOrCtrl' ? 'Ctrl' : part)).join('+');
  const places = Object.values(MAC_SIGNS);
  const [key, ...held] = parts.map((part) => MAC_SIGNS[part] ?? part).reverse();
  return held.sort((one, other) => places.indexOf(one) - places.indexOf(other)).join('') + key;
}
