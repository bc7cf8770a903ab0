import type { MessageOptions } from '../index';
import type { Question } from '../wire';
import type { ChromiumWindow } from './ChromiumWindow';
import type { WindowRegistry } from './WindowRegistry';

/** A page that has not drawn a dialog by then hangs, and the dialog gets a window of its own. */
const PATIENCE = 1500;

interface Asked {
  question: Question;
  window: ChromiumWindow;
  answer(result: unknown): void;
  shown(): void;
}

/** Dialogs and menus that wait for an answer, each in the page that draws it. */
export class Questions {
  private readonly asked = new Map<number, Asked>();
  private lastId = 0;

  constructor(private readonly windows: WindowRegistry) {
    windows.onMessage('shown', (_window, id) => this.asked.get(id as number)?.shown());
    windows.onMessage('answer', (_window, id, result) => this.asked.get(id as number)?.answer(result));
    // A page that was loaded again has lost its dialogs.
    windows.onMessage('hello', (window) => {
      for (const [id, asked] of this.asked) {
        if (asked.window === window) window.page.send('shell:ask', id, asked.question);
      }
    });
  }

  isOpen = (id: number): boolean => this.asked.has(id);

  /** Resolves with undefined when the dialog went away without an answer. */
  async ask(parent: ChromiumWindow | null, question: Question, signal?: AbortSignal): Promise<unknown> {
    const canDraw = parent && !parent.isDestroyed() && !parent.page.isCrashed() && parent.page.isConnected();
    if (canDraw) {
      const result = await this.askIn(parent, question, { signal });
      if (result !== 'hangs') return result;
    }
    if (question.kind === 'menu') return undefined;
    const own = await this.windows.createDialogWindow(sizeOf(question));
    const result = await this.askIn(own, question, { signal, patience: null });
    own.destroy();
    return result;
  }

  private askIn(
    window: ChromiumWindow,
    question: Question,
    { signal, patience = PATIENCE }: { signal?: AbortSignal; patience?: number | null },
  ): Promise<unknown> {
    this.lastId += 1;
    const id = this.lastId;
    return new Promise((resolve) => {
      const end = (result: unknown) => {
        clearTimeout(timer);
        this.asked.delete(id);
        release();
        signal?.removeEventListener('abort', cancel);
        resolve(result);
      };
      const withdraw = (result?: 'hangs') => {
        window.page.send('shell:withdraw', id);
        end(result);
      };
      const cancel = () => withdraw();
      signal?.addEventListener('abort', cancel);
      // After a moment in which this process was busy itself, the page's word may still wait to be read.
      const lookAgain = () => {
        timer = setTimeout(withdraw, PATIENCE / 10, 'hangs');
      };
      let timer = patience === null ? undefined : setTimeout(lookAgain, patience);
      const release = window.on('closed', () => end(undefined));
      this.asked.set(id, { question, window, answer: end, shown: () => clearTimeout(timer) });
      if (window.page.isConnected()) window.page.send('shell:ask', id, question);
      if (signal?.aborted) cancel();
      else if (question.kind !== 'menu') window.focus();
    });
  }
}

function sizeOf(question: Question): { width: number; height: number } {
  if (question.kind !== 'message') return { width: 780, height: 540 };
  const { message, detail = '' } = question.options as MessageOptions;
  const lines = `${message}\n${detail}`
    .split('\n')
    .reduce((sum, line) => sum + 1 + Math.floor(line.length / 58), 0);
  return { width: 460, height: Math.min(600, 110 + lines * 20) };
}
