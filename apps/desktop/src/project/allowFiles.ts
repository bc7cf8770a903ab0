/*
 * Decides whether requests may use files outside their project, by stored answers first and a
 * dialog second. What was agreed is kept for each kind and project in the user data folder.
 * `asking` holds the questions that are still open, so that equal calls at the same time share one
 * dialog and its answer. A refusal isn't stored, so a later call asks again.
 */
import { join } from 'node:path';
import type { ShellWindow } from '@pelmor/shell';
import { appLogger, messageOf } from '../log/appLogger';
import { shell } from '../shell';
import { changeJson, readJsonOrSetAside } from '../storage/jsonFile';
import { askAbout } from '../windows/askAbout';

/** The answers lie outside the projects, whose own files a stranger may have written. */
const QUESTIONS = {
  file: {
    store: 'allowed-files.json',
    button: 'Send File',
    message: 'Send a file from outside the project?',
    detail: (files: string) => `This request sends ${files}.`,
    agreed: 'send it',
  },
  // Apart from the others: that its variables may be used doesn't mean that a request may send the whole file.
  environment: {
    store: 'allowed-environments.json',
    button: 'Use Variables',
    message: 'Use variables from outside the project?',
    detail: (files: string) =>
      `The active environment is linked to ${files}. This project's requests can send what is in there.`,
    agreed: 'use them',
  },
};

const asking = new Map<string, Promise<boolean>>();

/**
 * An entry that isn't a list counts as nothing allowed, which leads to a question.
 */
const allowedIn = (stored: unknown, project: string): string[] => {
  const files = (stored as Record<string, string[]> | undefined)?.[project];
  return Array.isArray(files) ? files : [];
};

/** Asks before requests send or use what lies outside their project, once for the files that the user allows. */
export async function allowFiles(
  window: ShellWindow | null,
  project: string | undefined,
  files: readonly string[],
  kind: keyof typeof QUESTIONS = 'file',
): Promise<boolean> {
  const store = join(shell.app.paths.userData, QUESTIONS[kind].store);
  // Without a project no stored answer applies, so the question comes up again for each request.
  // An empty list needs no question and gives true.
  const known = project && files.length > 0 ? allowedIn(await readJsonOrSetAside(store), project) : [];
  const open = files.filter((file) => !known.includes(file));
  if (open.length === 0) return true;
  const key = JSON.stringify([kind, project, open]);
  // `finally` runs its callback later, never before the `set` below, so a finished question
  // doesn't stay in the map.
  const answer = asking.get(key) ?? ask(window, project, open, kind).finally(() => asking.delete(key));
  asking.set(key, answer);
  if (!(await answer)) return false;
  if (project)
    await changeJson(store, (stored) => {
      // Read again inside the change, for another answer may have been stored while the dialog was
      // open. If a is stored by then and a and b were agreed, only b is added.
      const allowed = allowedIn(stored, project);
      const added = open.filter((file) => !allowed.includes(file));
      if (added.length > 0) return { ...(stored as object), [project]: [...allowed, ...added] };
    }).catch((failure) => appLogger.warn('state', 'An allowed file could not be noted', messageOf(failure)));
  return true;
}

async function ask(
  window: ShellWindow | null,
  project: string | undefined,
  files: readonly string[],
  kind: keyof typeof QUESTIONS,
): Promise<boolean> {
  const { button, message, detail, agreed } = QUESTIONS[kind];
  const choice = await askAbout(
    { window, project },
    {
      type: 'question',
      buttons: ['Cancel', button],
      defaultId: 0,
      cancelId: 0,
      title: button,
      message,
      detail: `${detail(files.join(' and '))}${project ? `\n\nIf you ${agreed}, this project won't ask about it again.` : ''}`,
    },
  );
  // The index in `buttons`: 0 is Cancel, which is also the default.
  return choice === 1;
}
