import { join } from 'node:path';
import type { ShellWindow } from '@pelmor/shell';
import { appLogger, messageOf } from '../log/appLogger';
import { shell } from '../shell';
import { changeJson, readJsonOrSetAside } from '../storage/jsonFile';

/** The answers lie outside the projects, whose own files a stranger may have written. */
const QUESTIONS = {
  file: {
    store: 'allowed-files.json',
    button: 'Send File',
    message: 'Send a file from outside the project?',
    detail: (file: string) => `This request sends ${file}.`,
    agreed: 'send it',
  },
  // Apart from the others: that its variables may be used doesn't mean that a request may send the whole file.
  environment: {
    store: 'allowed-environments.json',
    button: 'Use Variables',
    message: 'Use variables from outside the project?',
    detail: (file: string) =>
      `The active environment is linked to ${file}. This project's requests can send what is in there.`,
    agreed: 'use them',
  },
};

const asking = new Map<string, Promise<boolean>>();

const allowedIn = (stored: unknown, project: string): string[] => {
  const files = (stored as Record<string, string[]> | undefined)?.[project];
  return Array.isArray(files) ? files : [];
};

/** Asks before requests send or use what lies outside their project, once for each file that the user allows. */
export async function allowFile(
  window: ShellWindow | null,
  project: string | undefined,
  file: string,
  kind: keyof typeof QUESTIONS = 'file',
): Promise<boolean> {
  const store = join(shell.app.paths.userData, QUESTIONS[kind].store);
  if (project && allowedIn(await readJsonOrSetAside(store), project).includes(file)) return true;
  const key = JSON.stringify([kind, project, file]);
  const answer = asking.get(key) ?? ask(window, project, file, kind).finally(() => asking.delete(key));
  asking.set(key, answer);
  if (!(await answer)) return false;
  if (project)
    await changeJson(store, (stored) => {
      const allowed = allowedIn(stored, project);
      if (!allowed.includes(file)) return { ...(stored as object), [project]: [...allowed, file] };
    }).catch((failure) => appLogger.warn('state', 'An allowed file could not be noted', messageOf(failure)));
  return true;
}

async function ask(
  window: ShellWindow | null,
  project: string | undefined,
  file: string,
  kind: keyof typeof QUESTIONS,
): Promise<boolean> {
  const { button, message, detail, agreed } = QUESTIONS[kind];
  const choice = await shell.dialogs.message(window, {
    type: 'question',
    buttons: ['Cancel', button],
    defaultId: 0,
    cancelId: 0,
    title: button,
    message,
    detail: `${detail(file)}${project ? `\n\nIf you ${agreed}, this project won't ask about it again.` : ''}`,
  });
  return choice === 1;
}
