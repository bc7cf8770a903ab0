import type { Question } from '../wire';
import type { CoreConnection } from './CoreConnection';
import { showMenu } from './menus/showMenu';
import { showMessage } from './surface/showMessage';

const PRELOAD_AFTER_MS = 2000;
const WORK_PAUSE_MS = 2000;

/** Read late: a window's start waits for everything else here. */
const loadFileChooser = () => import('./files/FileChooser');

const isText = (target: EventTarget | null): boolean =>
  target instanceof Element && target.matches(':read-write');

/** Draws the dialogs and menus that the core asks for, and tells it what was chosen. */
export function answerQuestions(connection: CoreConnection): void {
  const asked = new Map<number, AbortController>();
  let pointer = { x: innerWidth / 2, y: innerHeight / 3 };
  let activeAt = Number.NEGATIVE_INFINITY;
  /** The last click or key was meant for a text, and asked for nothing. */
  let isWriting = false;
  let isAskedFor = false;
  addEventListener(
    'pointerdown',
    ({ clientX, clientY, timeStamp, target }) => {
      pointer = { x: clientX, y: clientY };
      activeAt = timeStamp;
      isWriting = isText(target);
    },
    true,
  );
  addEventListener(
    'keydown',
    ({ timeStamp, target, key, ctrlKey, metaKey, altKey, isTrusted }) => {
      const isCommand =
        ctrlKey || metaKey || altKey || (key === 'Enter' && target instanceof HTMLInputElement);
      // A slow page types letters after the command that followed them.
      if (isTrusted) isAskedFor = isCommand;
      else if (isAskedFor) return;
      activeAt = timeStamp;
      isWriting = isText(target) && !isCommand;
    },
    true,
  );
  // A click on the window's own close button, which the page hears of in no other way.
  addEventListener('beforeunload', () => {
    isAskedFor = true;
    isWriting = false;
  });
  const pauseInWork = async () => {
    for (;;) {
      const left = activeAt + WORK_PAUSE_MS - performance.now();
      if (left <= 0) return;
      await new Promise((resolve) => setTimeout(resolve, left));
    }
  };

  // An update removes this version's files while it runs, and an untitled document must still be saved then.
  setTimeout(() => void loadFileChooser().catch(() => {}), PRELOAD_AFTER_MS);

  const answer = async (id: number, question: Question, signal: AbortSignal): Promise<unknown> => {
    if (question.kind === 'message') {
      const { options } = question;
      // The next letter would answer it, before the user has seen it.
      const isLate = isWriting;
      if (options.isUnasked || isLate) await pauseInWork();
      if (signal.aborted) return null;
      const agreesToNothing = isLate && options.mayBeLate;
      return showMessage(agreesToNothing ? { ...options, defaultId: options.cancelId } : options, signal);
    }
    if (question.kind === 'menu') return showMenu(question.entries, question.position ?? pointer, signal);
    const { chooseFiles } = await loadFileChooser();
    // Its field for a name would take the rest of a sentence, and Enter would save under it.
    if (isWriting) await pauseInWork();
    if (signal.aborted) return null;
    return chooseFiles(question, connection.invoke, id, signal);
  };

  connection.on('shell:ask', (id: number, question: Question) => {
    if (asked.has(id)) return;
    const control = new AbortController();
    asked.set(id, control);
    const answered = answer(id, question, control.signal);
    connection.send('shell:shown', [id]);
    const end = (result: unknown) => {
      asked.delete(id);
      connection.send('shell:answer', [id, result]);
    };
    // Whoever asked must not wait for a dialog that cannot be drawn.
    answered.then(end, (failure) => {
      end(null);
      reportError(failure);
    });
  });
  connection.on('shell:withdraw', (id: number) => asked.get(id)?.abort());
}
