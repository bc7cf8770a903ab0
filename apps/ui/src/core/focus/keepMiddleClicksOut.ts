const takesMiddleClicks = (target: EventTarget | undefined): boolean =>
  target instanceof Element &&
  (target.closest('input, textarea, .cm-editor, .xterm') !== null ||
    (target instanceof HTMLElement && target.isContentEditable));

/** On X11 the release of the middle button pastes into the text with the focus, wherever the pointer is. */
export function keepMiddleClicksOut(): void {
  const release = (event: MouseEvent) => {
    if (event.button === 1 && !takesMiddleClicks(event.composedPath()[0])) event.preventDefault();
  };
  addEventListener('mouseup', release, { capture: true });
}
