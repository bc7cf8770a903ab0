import { meaningOf } from '@pelmor/shell/accelerators';
import { flushSync } from 'react-dom';
import { cachedProject } from '../cache/cachedProject';

type Input = KeyboardEvent | ClipboardEvent | (() => void);

/**
 * A screen that never comes must not keep the keyboard for good. Whoever has stopped typing for so long sees that it
 * isn't there, and goes on where they are.
 */
const LONGEST_PAUSE_MS = 5000;

/** Those that hold input back now, the oldest first. */
const holding = new Set<HeldInput>();

const isTypedInto = (element: Element | null): boolean =>
  element instanceof HTMLInputElement ||
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLElement && element.isContentEditable);

const dialogOf = (element: Element | null) => element?.closest('[role=dialog], [role=alertdialog]');

const isPasteKey = (event: KeyboardEvent): boolean =>
  event.ctrlKey || event.metaKey ? meaningOf(event) === 'v' : event.shiftKey && event.key === 'Insert';

/**
 * An accent, or a word of an input method, is written into the text with the focus whatever becomes of its keys. This
 * gives it a place of its own, and gives back what takes that away.
 */
function composeApart(onText: (text: string) => void): () => void {
  const before = document.activeElement;
  const place = document.createElement('span');
  place.contentEditable = 'true';
  place.className = 'fixed opacity-0';
  place.addEventListener('compositionend', ({ data }) => onText(data));
  document.body.append(place);
  place.focus();
  return () => {
    const hadFocus = document.activeElement === place;
    // This completes the text.
    place.blur();
    place.remove();
    if (hadFocus && before instanceof HTMLElement) before.focus({ preventScroll: true });
  };
}

/** The clipboard is open only while its own event is under way. */
function copyPaste({ clipboardData: pasted }: ClipboardEvent): ClipboardEvent {
  const clipboardData = new DataTransfer();
  for (const type of pasted?.types ?? [])
    if (type !== 'Files') clipboardData.setData(type, pasted?.getData(type) ?? '');
  for (const file of pasted?.files ?? []) clipboardData.items.add(file);
  return new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true, composed: true });
}

/** True when nobody has handled it. */
const send = (event: Event): boolean => document.activeElement?.dispatchEvent(event) ?? false;

/** What the browser does on keys that nobody handles. It does nothing on those that a script sends. */
const EDITS: Record<string, string | undefined> = { Backspace: 'delete', Delete: 'forwardDelete' };
const SHORTCUTS: Record<string, string | undefined> = { a: 'selectAll', c: 'copy', x: 'cut' };

function edit(command = '', text?: string): void {
  if (command && isTypedInto(document.activeElement)) document.execCommand(command, false, text);
}

function press(event: KeyboardEvent): void {
  const { key, code, keyCode, ctrlKey, altKey, metaKey, shiftKey, repeat } = event;
  const modifiers = {
    ctrlKey,
    altKey,
    metaKey,
    shiftKey,
    modifierAltGraph: event.getModifierState('AltGraph'),
  };
  const init = { key, code, keyCode, repeat, ...modifiers, bubbles: true, cancelable: true, composed: true };
  if (!send(new KeyboardEvent('keydown', init))) return;
  if ((ctrlKey && !altKey) || metaKey) edit(shiftKey ? '' : SHORTCUTS[meaningOf(event)]);
  else if ([...key].length !== 1) edit(EDITS[key]);
  else if (send(new KeyboardEvent('keypress', { ...init, charCode: key.codePointAt(0) })))
    edit('insertText', key);
}

function repeat(input: Input): void {
  if (typeof input === 'function') runInOrder(input);
  else if (input instanceof KeyboardEvent) press(input);
  else if (send(input)) edit('insertText', input.clipboardData?.getData('text/plain'));
}

/** Keeps what is typed and pasted from the page until the screen that it is meant for is there. */
export class HeldInput {
  private readonly inputs: Input[] = [];
  private readonly ended = new AbortController();
  private endComposing: (() => void) | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly askedIn = dialogOf(document.activeElement);

  constructor() {
    holding.add(this);
    this.waitForPause();
    const options = { capture: true, signal: this.ended.signal };
    window.addEventListener('keydown', (event) => this.take(event, () => event), options);
    window.addEventListener('paste', (event) => this.take(event, () => copyPaste(event)), options);
  }

  get isEmpty(): boolean {
    return this.inputs.length === 0;
  }

  add(input: Input): void {
    this.inputs.push(input);
  }

  /** The page gets its keys again. */
  end(): void {
    this.endComposing?.();
    clearTimeout(this.timer);
    holding.delete(this);
    this.ended.abort();
  }

  /** As `end`, and nothing is typed any more. */
  drop(): void {
    this.end();
    this.inputs.length = 0;
  }

  /** Types it where the focus is. */
  async release(): Promise<void> {
    this.end();
    for (const input of this.inputs) {
      // Editors read each letter from the page before the next one comes, and React draws nothing during an effect.
      await null;
      flushSync(() => repeat(input));
    }
  }

  private waitForPause(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.end(), LONGEST_PAUSE_MS);
  }

  private take(event: Event, read: () => Input): void {
    const dialog = dialogOf(document.activeElement);
    // A dialog that has opened since keeps its keys.
    if (event.defaultPrevented || (dialog && dialog !== this.askedIn)) return;
    // Ctrl alone is nothing that a shortcut would have to wait behind.
    if (event instanceof KeyboardEvent && event.getModifierState(event.key)) return;
    event.stopImmediatePropagation();
    this.waitForPause();
    if (event instanceof KeyboardEvent && event.keyCode === 229)
      this.endComposing ??= composeApart((text) => this.add(() => edit('insertText', text)));
    else this.add(read());
    // The paste itself comes behind its key.
    if (!(event instanceof KeyboardEvent && isPasteKey(event))) event.preventDefault();
  }
}

/** Whether a key has to wait. One that works everywhere does so only behind what was typed before it. */
export const isHeldBack = (worksEverywhere: boolean): boolean =>
  [...holding].some(({ isEmpty }) => !worksEverywhere || !isEmpty);

/** For what a key asks of the page without an event of its own. */
export function runInOrder(action: () => void): void {
  const [first] = holding;
  if (first) first.add(action);
  else action();
}

/**
 * Keeps what is typed during `work` from the page, and then types it where the focus is, unless the user has gone there
 * since, by a click or to another project.
 */
export async function holdKeys(work: () => Promise<void>): Promise<void> {
  const input = new HeldInput();
  const project = cachedProject();
  const drop = () => input.drop();
  window.addEventListener('pointerdown', drop, { capture: true, once: true });
  try {
    await work();
  } finally {
    window.removeEventListener('pointerdown', drop, { capture: true });
    if (project && cachedProject() !== project) input.drop();
    await input.release();
  }
}
