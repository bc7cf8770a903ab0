/*
 * Lays out a message as a modal dialog, with a button for each text, and resolves with an index
 * into `options.buttons`. A click finishes with its own index; Escape, another closing gesture or
 * an abort finishes with that of `leavingButton`. Arrows and letters only move the focus.
 */
import type { MessageOptions } from '../../index';
import { element, icon } from './element';
import { showModal } from './showModal';
import { moveFocus } from './surfaces';

const ICONS = {
  info: 'M8 1.5a6.5 6.5 0 1 0 0 13a6.5 6.5 0 1 0 0-13M8 7.2v3.8M8 4.9v.1',
  question:
    'M8 1.5a6.5 6.5 0 1 0 0 13a6.5 6.5 0 1 0 0-13M6.2 6.3a1.8 1.8 0 1 1 2.6 1.6c-.6.3-.8.7-.8 1.3M8 11.2v.1',
  warning: 'M8 2L1.4 13.6h13.2zM8 6.4v3.4M8 11.7v.1',
  error: 'M8 1.5a6.5 6.5 0 1 0 0 13a6.5 6.5 0 1 0 0-13M5.8 5.8l4.4 4.4M10.2 5.8l-4.4 4.4',
};

/** Without a way out of its own, a dialog is left by its last button. */
const leavingButton = ({ cancelId, buttons }: MessageOptions): number => {
  // The whole label has to match: Save, Discard, Cancel gives 2, while "No thanks" is not found
  // and leaves the choice to the last button. A `cancelId` of 0 counts, as `??` passes over null
  // and undefined only.
  const named = buttons.findIndex((text) => /^(cancel|no)$/i.test(text));
  return cancelId ?? (named < 0 ? buttons.length - 1 : named);
};

/** Resolves with the index of the button that was pressed. */
export function showMessage(options: MessageOptions, signal: AbortSignal): Promise<number> {
  return showModal<number>((finish) => {
    const { type = 'none', title, message, detail, defaultId = 0 } = options;
    const buttons = options.buttons.map((text, index) =>
      element(
        'button',
        { type: 'button', className: index === defaultId ? 'default' : '', onclick: () => finish(index) },
        text,
      ),
    );
    // A title that repeats the message is not drawn twice, though it still names the dialog.
    const heading = title && title !== message ? [element('h2', {}, title)] : [];
    const words = element(
      'div',
      { className: 'words' },
      ...heading,
      element('p', { id: 'message' }, message),
      ...(detail ? [element('p', { className: 'detail' }, detail)] : []),
    );
    const text = element('div', { className: 'text' });
    if (type !== 'none') {
      const drawing = icon(ICONS[type]);
      drawing.classList.add(type);
      text.append(drawing);
    }
    text.append(words);
    const dialog = element(
      'dialog',
      { className: 'message', ariaLabel: title ?? message },
      text,
      element('footer', { role: 'none' }, ...buttons),
    );
    dialog.setAttribute('aria-describedby', 'message');
    return {
      dialog,
      first: buttons[defaultId] ?? dialog,
      cancelled: leavingButton(options),
      onKey(event) {
        if (event.key === 'ArrowRight' || event.key === 'ArrowDown') moveFocus(buttons, 1);
        else if (event.key === 'ArrowLeft' || event.key === 'ArrowUp') moveFocus(buttons, -1);
        else if (event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey) {
          // Space is kept out so that it still presses the focused button, and Ctrl or Meta so
          // that shortcuts such as copying do not move the focus.
          focusByLetter(buttons, event.key);
        }
      },
    };
  }, signal);
}

/** A letter finds its button, but never presses it: whoever was typing when the dialog came decides nothing. */
function focusByLetter(buttons: HTMLButtonElement[], letter: string): void {
  const matching = buttons.filter(({ textContent }) =>
    textContent?.toLowerCase().startsWith(letter.toLowerCase()),
  );
  const focused = matching.findIndex((button) => button.matches(':focus'));
  // With no match focused, -1 + 1 takes the first; from the last of two, (1 + 1) % 2 returns to 0.
  // Without matches the index is NaN and the focus stays.
  matching[(focused + 1) % matching.length]?.focus();
}
