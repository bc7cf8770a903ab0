export const MODIFIER_SYMBOL_NAMES: Record<string, string> = {
  '⌘': 'Ctrl',
  '⌥': 'Alt',
  '⇧': 'Shift',
  '⌃': 'Ctrl',
};
export const KEY_SYMBOL_NAMES: Record<string, string> = {
  '↵': 'Enter',
  '⌫': 'Backspace',
  '⌦': 'Delete',
  '⇥': 'Tab',
};

const nameOf = (key: string): string | undefined => MODIFIER_SYMBOL_NAMES[key] ?? KEY_SYMBOL_NAMES[key];

/** "Mod+Shift+K" and "⌘X" as their single keys. */
export function splitKeyCombo(combo: string): string[] {
  if (combo.includes('+')) return combo.split('+').filter(Boolean);
  const characters = [...combo];
  const firstOther = characters.findIndex((character) => !nameOf(character));
  if (firstOther < 0) return characters;
  return [...characters.slice(0, firstOther), characters.slice(firstOther).join('')];
}

/** What the key is called on a keyboard without macOS's symbols. */
export const keyName = (key: string, isMac: boolean): string => (isMac ? key : (nameOf(key) ?? key));
