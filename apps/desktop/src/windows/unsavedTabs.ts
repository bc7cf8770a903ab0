import { randomUUID } from 'node:crypto';
import type { ClosingDraft, UnsavedSaveAck } from '@pelmor/contract';
import type { IpcEvent, ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';

const PATIENCE = 3000;
const CHECK_EVERY = 250;

/** What keeps a page from answering in time: its user chooses a file, or it sends a long text in pieces. */
export const pageTasks = {
  running: 0,
  lastEndedAt: 0,
  async during<Result>(task: () => Promise<Result>): Promise<Result> {
    this.running += 1;
    try {
      return await task();
    } finally {
      this.running -= 1;
      this.lastEndedAt = Date.now();
    }
  },
};

interface Question<Answer> {
  windows: ShellWindow[];
  ask: (window: ShellWindow, requestId: string) => void;
  replyChannel: string;
  onAnswer: (answer: Answer) => void;
}

/** Asks the pages and gives back the windows that stayed silent: what they hold is unknown. */
async function askPages<Answer>(question: Question<Answer>): Promise<ShellWindow[]> {
  const requestId = randomUUID();
  const silent = new Set(question.windows);
  let lastActivity = Date.now();
  let finish = () => {};
  const finished = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const release = shell.ipc.on(
    question.replyChannel + requestId,
    (event: IpcEvent, answer: Answer | null) => {
      lastActivity = Date.now();
      if (answer === null || !event.window || !silent.delete(event.window)) return;
      question.onAnswer(answer);
      if (silent.size === 0) finish();
    },
  );
  const check = setInterval(() => {
    const waited = Date.now() - Math.max(lastActivity, pageTasks.lastEndedAt);
    for (const window of silent) if (window.isDestroyed()) silent.delete(window);
    if (silent.size === 0 || (pageTasks.running === 0 && waited >= PATIENCE)) finish();
  }, CHECK_EVERY);
  // The question is lost on a page that is loaded anew meanwhile.
  const askAgain = (window: ShellWindow) => {
    if (!silent.has(window)) return;
    lastActivity = Date.now();
    question.ask(window, requestId);
  };
  const releases = question.windows.map((window) => window.page.on('finishedLoad', () => askAgain(window)));
  for (const window of question.windows) question.ask(window, requestId);
  if (silent.size === 0) finish();
  await finished;
  clearInterval(check);
  for (const end of [release, ...releases]) end();
  return [...silent];
}

/** A page that never got as far as listening has nothing that could be lost. */
const listening = (windows: ShellWindow[], channel: string) =>
  windows.filter((window) => !window.isDestroyed() && window.page.listensTo(channel));

export interface UnsavedTabs {
  titles: string[];
  /** Windows that didn't answer. */
  silent: ShellWindow[];
}

export async function queryUnsavedTabs(windows = shell.windows.all()): Promise<UnsavedTabs> {
  const titles: string[] = [];
  const silent = await askPages<string[]>({
    windows: listening(windows, 'files:queryUnsavedTabs'),
    ask: (window, requestId) => window.page.send('files:queryUnsavedTabs', requestId),
    replyChannel: 'files:unsavedTabsReply:',
    onAnswer: (found) => titles.push(...found),
  });
  return { titles, silent };
}

export interface SaveOptions {
  windows?: ShellWindow[];
  includeUntitled?: boolean;
}

/** Has the pages save the tabs of these files, or all of them; what nobody confirmed isn't saved. */
export async function saveUnsavedForPaths(
  paths: string[],
  options: SaveOptions = {},
): Promise<UnsavedSaveAck> {
  const { windows = shell.windows.all(), includeUntitled } = options;
  const result: UnsavedSaveAck = { cancelled: false, failed: [] };
  const silent = await askPages<UnsavedSaveAck>({
    windows: listening(windows, 'files:saveUnsavedForPaths'),
    ask: (window, requestId) =>
      window.page.send('files:saveUnsavedForPaths', requestId, paths, { includeUntitled }),
    replyChannel: 'files:unsavedSavedAck:',
    onAnswer: (answer) => {
      result.cancelled ||= answer.cancelled;
      result.failed.push(...answer.failed);
    },
  });
  result.failed.push(...silent.map(() => 'A window that does not answer'));
  return result;
}

/** Has a page save a tab that is about to close, as it saves by key. It reports a failure itself. */
export async function saveClosingDraft(window: ShellWindow, closing: ClosingDraft): Promise<boolean> {
  let isSaved = false;
  await askPages<UnsavedSaveAck>({
    windows: listening([window], 'files:saveUnsavedForPaths'),
    ask: ({ page }, requestId) => page.send('files:saveUnsavedForPaths', requestId, [], { closing }),
    replyChannel: 'files:unsavedSavedAck:',
    onAnswer: ({ cancelled, failed }) => {
      isSaved = !cancelled && failed.length === 0;
    },
  });
  return isSaved;
}
