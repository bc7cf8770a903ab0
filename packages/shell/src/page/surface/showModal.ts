import { showSurface } from './surfaces';

interface Modal<Result> {
  dialog: HTMLDialogElement;
  /** Where the focus goes first. */
  first: HTMLElement;
  /** Keys of this dialog alone, beside Escape. */
  onKey(event: KeyboardEvent): void;
  cancelled: Result;
}

/** Shows a dialog over the page until it is finished with a result. */
export function showModal<Result>(
  make: (finish: (result: Result) => void) => Modal<Result>,
  signal: AbortSignal,
): Promise<Result> {
  return new Promise((resolve) => {
    const finish = (result: Result) => {
      modal.dialog.close();
      remove();
      resolve(result);
    };
    const modal = make(finish);
    const { dialog, cancelled } = modal;
    const remove = showSurface({
      root: dialog,
      onKey(event) {
        if (event.key === 'Escape' && !event.isComposing) {
          event.preventDefault();
          modal.onKey(event);
          if (!event.cancelBubble) finish(cancelled);
        } else modal.onKey(event);
      },
    });
    // The browser closes a dialog on its own for gestures that are no key.
    dialog.addEventListener('cancel', (event) => {
      event.preventDefault();
      finish(cancelled);
    });
    signal.addEventListener('abort', () => finish(cancelled), { once: true });
    dialog.showModal();
    modal.first.focus();
  });
}
