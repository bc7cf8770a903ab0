import type { CoreConnection } from './CoreConnection';

const RESIZES_IN = 200;

/**
 * A zoomed page is scaled by emulation. The browser converts the positions of mouse events for it, but not those of
 * drag events, which would hit another element. Each is therefore replaced by one at the pointer's real position.
 */
export function scaleDrags(connection: CoreConnection): void {
  let factor = 1;
  let entered: Element | null = null;
  let isExtended = false;
  connection.on('shell:zoom', (zoom: number) => {
    factor = zoom;
  });

  /** No drag event comes from beyond the viewport: the core enlarges it, while the content keeps its size. */
  const extendViewport = () => {
    if (isExtended || factor <= 1) return;
    isExtended = true;
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(`body { width: ${innerWidth}px; height: ${innerHeight}px; contain: layout; }`);
    document.adoptedStyleSheets.push(sheet);
    connection.send('shell:dragging', [true]);
    // Pointer events resume when the drag has ended, wherever that was.
    const restore = () => {
      connection.send('shell:dragging', [false]);
      const unpin = () => {
        document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== sheet);
        isExtended = false;
      };
      setTimeout(unpin, RESIZES_IN);
    };
    addEventListener('pointermove', restore, { once: true, capture: true });
  };

  const replace = (event: DragEvent) => {
    if (factor === 1 || !event.isTrusted) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const { type, dataTransfer, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
    if (type === 'dragleave' && event.relatedTarget) return;
    const [clientX, clientY] = [event.clientX / factor, event.clientY / factor];
    /** True when a handler has accepted it. */
    const dispatch = (name: string, at: Element | null, relatedTarget: Element | null = null) =>
      at?.dispatchEvent(
        new DragEvent(name, {
          ...{ clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey },
          ...{ bubbles: true, cancelable: true, composed: true, dataTransfer, relatedTarget },
        }),
      ) === false;

    const target = type === 'dragleave' ? null : document.elementFromPoint(clientX, clientY);
    if (target !== entered) {
      dispatch('dragenter', target, entered);
      dispatch('dragleave', entered, target);
    }
    entered = type === 'drop' ? null : target;
    if (type === 'drop') dispatch('drop', target);
    else if (target) {
      extendViewport();
      const isEditable = target instanceof HTMLElement && target.isContentEditable;
      if (!dispatch('dragover', target) && !isEditable && dataTransfer) dataTransfer.dropEffect = 'none';
    }
  };
  for (const type of ['dragenter', 'dragover', 'dragleave', 'drop'] as const)
    addEventListener(type, replace, true);
}
