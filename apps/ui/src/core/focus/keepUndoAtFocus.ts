/**
 * Chromium has one undo for the whole page. With the focus in the explorer, or in a field with nothing left to undo,
 * Ctrl+Z would take text from a document, even from one behind another tab.
 */
export function keepUndoAtFocus(): void {
  const refuse = (event: InputEvent) => {
    const { inputType, target } = event;
    if (!inputType.startsWith('history') || (target as Node).contains(document.activeElement)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('beforeinput', refuse, { capture: true });
}
