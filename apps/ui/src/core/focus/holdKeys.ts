import { flushSync } from 'react-dom';

const isTypedInto = (element: Element | null): boolean =>
  element instanceof HTMLInputElement || (element instanceof HTMLElement && element.isContentEditable);

function replay(press: KeyboardEvent): void {
  const isUnheard = document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', press));
  // A key that a script sends types nothing by itself.
  if (!isUnheard || !isTypedInto(document.activeElement)) return;
  const isShortcut = (press.ctrlKey && !press.altKey) || press.metaKey;
  if (press.key === 'Backspace') document.execCommand('delete');
  else if ([...press.key].length === 1 && !isShortcut) document.execCommand('insertText', false, press.key);
}

/** Keeps what is typed during `work` from the page, and then types it where the focus is. */
export async function holdKeys(work: () => Promise<void>): Promise<void> {
  const held: KeyboardEvent[] = [];
  const hold = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    held.push(event);
  };
  window.addEventListener('keydown', hold, { capture: true });
  try {
    await work();
  } finally {
    window.removeEventListener('keydown', hold, { capture: true });
  }
  for (const press of held) {
    flushSync(() => replay(press));
    // Editors read each letter from the page before the next one comes.
    await null;
  }
}
