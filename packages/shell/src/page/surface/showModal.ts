import { showSurface } from './surfaces';

interface Modal<Result> {
  box: HTMLDialogElement;
  /** Where the focus goes first. */
  first: HTMLElement;
  /** Keys of this box alone, beside Escape. */
  onKey(event: KeyboardEvent): void;
  cancelled: Result;
}

/** Shows a box over the page until it is finished with a result. */
export function showModal<Result>(
  make: (finish: (result: Result) => void) => Modal<Result>,
  signal: AbortSignal,
): Promise<Result> {
  return new Promise((resolve) => {
    const finish = (result: Result) => {
      modal.box.close();
      remove();
      resolve(result);
    };
    const modal = make(finish);
    const { box, cancelled } = modal;
    const remove = showSurface({
      root: box,
      onKey(event) {
        if (event.key === 'Escape' && !event.isComposing) {
          event.preventDefault();
          modal.onKey(event);
          if (!event.cancelBubble) finish(cancelled);
        } else modal.onKey(event);
      },
    });
    // The browser closes a box on its own for gestures that are no key.
    box.addEventListener('cancel', (event) => {
      event.preventDefault();
      finish(cancelled);
    });
    signal.addEventListener('abort', () => finish(cancelled), { once: true });
    box.showModal();
    modal.first.focus();
  });
}
