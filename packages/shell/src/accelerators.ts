// Key combinations as the menus write them, "CmdOrCtrl+Shift+N", matched alike in core and page.

export interface PressedKey {
  key: string;
  code: string;
  meta: boolean;
  control: boolean;
  shift: boolean;
  alt: boolean;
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

export function matchesAccelerator(accelerator: string, pressed: PressedKey, isMac: boolean): boolean {
  const parts = accelerator.toLowerCase().split('+');
  const name = parts.pop() ?? '';
  const key = NAMES[name] ?? name;
  const has = (...names: string[]) => names.some((modifier) => parts.includes(modifier));
  const cmdOrCtrl = has('cmdorctrl');
  const meaning = meaningOf(pressed);
  return (
    meaning === key &&
    pressed.control === (has('ctrl', 'control') || (cmdOrCtrl && !isMac)) &&
    pressed.meta === (has('cmd', 'command', 'meta') || (cmdOrCtrl && isMac)) &&
    pressed.alt === has('alt', 'option') &&
    // Whether "+" and its like need Shift depends on the layout.
    (pressed.shift === has('shift') || /^[^a-z0-9]$/.test(key))
  );
}

const MAC_SIGNS: Record<string, string> = {
  ctrl: '⌃',
  control: '⌃',
  alt: '⌥',
  option: '⌥',
  shift: '⇧',
  cmd: '⌘',
  command: '⌘',
  cmdorctrl: '⌘',
};

/** As the user reads it beside a menu item. */
export function showAccelerator(accelerator: string, isMac: boolean): string {
  const parts = accelerator.split('+').map((part) => (part === 'Plus' ? '+' : part));
  if (isMac) return parts.map((part) => MAC_SIGNS[part.toLowerCase()] ?? part).join('');
  return parts.map((part) => (part === 'CmdOrCtrl' ? 'Ctrl' : part)).join('+');
}
