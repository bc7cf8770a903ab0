import { bridge } from '../bridge';

const EDITABLE = 'input, textarea, [contenteditable="true"]';

/** The browser's own menu speaks of pages and addresses; text gets the application's menu, all else none. */
export function showTextMenus(): void {
  window.addEventListener('contextmenu', (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const position = { x: event.clientX, y: event.clientY };
    const selectedText = window.getSelection()?.toString() ?? '';
    // The shell's dialogs are in a shadow root, which `event.target` doesn't enter.
    const [target] = event.composedPath();
    if (target instanceof Element && target.closest(EDITABLE)) {
      bridge.editor.showContextMenu(position);
    } else if (selectedText) bridge.editor.showCopyContextMenu({ ...position, selectedText });
  });
}
