import { bridge } from '../bridge';

const EDITABLE = 'input, textarea, [contenteditable="true"]';

/** The browser's own menu speaks of pages and addresses; text gets the application's menu, all else none. */
export function showTextMenus(): void {
  window.addEventListener('contextmenu', (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const position = { x: event.clientX, y: event.clientY };
    const selectedText = window.getSelection()?.toString() ?? '';
    if (event.target instanceof Element && event.target.closest(EDITABLE)) {
      bridge.editor.showContextMenu(position);
    } else if (selectedText) bridge.editor.showCopyContextMenu({ ...position, selectedText });
  });
}
