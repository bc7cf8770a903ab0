/**
 * With Caps Lock on, Shift gives a small letter, and editors take Ctrl+Shift+Z for Ctrl+Z. They get the letter that
 * the keys stand for.
 */
export function ignoreCapsLock(): void {
  const passOn = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, shiftKey, target } = event;
    const isEditor = target instanceof HTMLElement && target.isContentEditable;
    if (!isEditor || !shiftKey || !(ctrlKey || metaKey) || !/^[a-z]$/.test(key)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const { code, keyCode, altKey, repeat } = event;
    const modifiers = { ctrlKey, metaKey, shiftKey, altKey };
    const letter = { key: key.toUpperCase(), code, keyCode, repeat, bubbles: true, cancelable: true };
    target.dispatchEvent(new KeyboardEvent('keydown', { ...letter, ...modifiers }));
  };
  window.addEventListener('keydown', passOn, true);
}
