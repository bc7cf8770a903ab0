import { meaningOf } from '@pelmor/shell/accelerators';
import { isMac } from '../helpers/isMac';

const ALT = 1;
const CTRL = 2;
const META = 4;
const SHIFT = 8;
const MOD = isMac ? META : CTRL;

interface Shortcut {
  /** The key's place on the keyboard; a letter is matched wherever the layout has it. */
  code: string;
  modifiers: number;
}

/** Every key combination of the page, by name. Commands name theirs in `shortcut`. */
export const KEYBOARD_SHORTCUTS = {
  BlockMenu: { code: 'Period', modifiers: MOD },
  ClearTerminal: { code: 'KeyL', modifiers: CTRL },
  CloseTab: { code: 'KeyW', modifiers: MOD },
  CommandPaletteCommands: { code: 'KeyP', modifiers: MOD | SHIFT },
  CommandPaletteFiles: { code: 'KeyP', modifiers: MOD },
  Copy: { code: 'KeyC', modifiers: MOD },
  Find: { code: 'KeyF', modifiers: MOD },
  FindAndReplace: { code: 'KeyH', modifiers: MOD },
  FindInFiles: { code: 'KeyF', modifiers: MOD | SHIFT },
  FindNext: { code: 'KeyG', modifiers: MOD },
  FindPrev: { code: 'KeyG', modifiers: MOD | SHIFT },
  MoveTabLeft: { code: 'PageUp', modifiers: MOD | SHIFT },
  MoveTabRight: { code: 'PageDown', modifiers: MOD | SHIFT },
  NewFile: { code: 'KeyN', modifiers: MOD },
  NextTab: { code: 'BracketRight', modifiers: MOD | SHIFT },
  Paste: { code: 'KeyV', modifiers: MOD },
  PrevTab: { code: 'BracketLeft', modifiers: MOD | SHIFT },
  ReloadTab: { code: 'KeyR', modifiers: MOD },
  // Elsewhere, Ctrl+Shift+R reveals the focused file or reloads the window.
  ReplaceInFiles: { code: isMac ? 'KeyR' : 'KeyH', modifiers: MOD | SHIFT },
  RunAllRequests: { code: 'Enter', modifiers: MOD | SHIFT },
  SelectAll: { code: 'KeyA', modifiers: MOD },
  SendRequest: { code: 'Enter', modifiers: MOD },
  ToggleCheckoutBranch: { code: 'KeyB', modifiers: MOD | ALT },
  ToggleCompareBranches: { code: 'KeyD', modifiers: isMac ? META | ALT | SHIFT : CTRL | ALT },
  ToggleExplorer: { code: 'KeyE', modifiers: MOD | SHIFT },
  ToggleEnvSelector: { code: 'KeyE', modifiers: MOD | ALT },
  ToggleRecentProjectsSelector: { code: 'KeyO', modifiers: MOD | ALT },
  ToggleResponsePanel: { code: 'KeyY', modifiers: MOD },
  ToggleSidebar: { code: 'KeyB', modifiers: MOD },
  ToggleTerminal: { code: 'KeyJ', modifiers: MOD },
} satisfies Record<string, Shortcut>;

export type ShortcutName = keyof typeof KEYBOARD_SHORTCUTS;

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>;

/** Exact: one more modifier than the shortcut has, and it is another shortcut. */
export function matchesShortcut(name: ShortcutName, event: KeyPress): boolean {
  const { code, modifiers } = KEYBOARD_SHORTCUTS[name];
  const pressed =
    (event.altKey ? ALT : 0) |
    (event.ctrlKey ? CTRL : 0) |
    (event.metaKey ? META : 0) |
    (event.shiftKey ? SHIFT : 0);
  const letter = /^Key(.)$/.exec(code)?.[1]?.toLowerCase();
  return (letter ? meaningOf(event) === letter : event.code === code) && pressed === modifiers;
}

const MODIFIER_LABELS: [modifier: number, onMac: string, elsewhere: string][] = [
  [SHIFT, '⇧', 'Shift+'],
  [CTRL, '⌃', 'Ctrl+'],
  [ALT, '⌥', 'Alt+'],
  [META, '⌘', '⌘'],
];

/** "⇧⌘P" on macOS, "Shift+Ctrl+P" elsewhere. */
export function shortcutLabel(name: ShortcutName): string {
  const { code, modifiers } = KEYBOARD_SHORTCUTS[name];
  const labels = MODIFIER_LABELS.filter(([modifier]) => modifiers & modifier);
  const key = code.replace('Key', '').replace('Digit', '').toUpperCase();
  return labels.map(([, onMac, elsewhere]) => (isMac ? onMac : elsewhere)).join('') + key;
}

/** "⌘⇧P" on every system, as `KeyCombo` takes it. */
export function shortcutSymbols(name: ShortcutName): string {
  const { code, modifiers } = KEYBOARD_SHORTCUTS[name];
  const symbol = (modifier: number, text: string) => (modifiers & modifier ? text : '');
  const held = symbol(CTRL & ~MOD, '⌃') + symbol(ALT, '⌥') + symbol(MOD, '⌘') + symbol(SHIFT, '⇧');
  return held + (code === 'Enter' ? '↵' : code.replace(/^(Key|Digit)/, ''));
}
