import { join } from 'node:path';
import type { ShellWindow } from '@pelmor/shell';
import { appLogger, messageOf } from '../log/appLogger';
import { shell } from '../shell';
import { changeJson, readJsonOrSetAside } from '../storage/jsonFile';

/** Outside the projects, whose own files a stranger may have written. */
const allowedFiles = () => join(shell.app.paths.userData, 'allowed-files.json');
const asking = new Map<string, Promise<boolean>>();

const allowedIn = (stored: unknown, project: string): string[] => {
  const files = (stored as Record<string, string[]> | undefined)?.[project];
  return Array.isArray(files) ? files : [];
};

/** Asks before a document sends a file from outside its project, once for each file that the user allows. */
export async function allowFile(
  window: ShellWindow | null,
  project: string | undefined,
  file: string,
): Promise<boolean> {
  if (project && allowedIn(await readJsonOrSetAside(allowedFiles()), project).includes(file)) return true;
  const key = JSON.stringify([project, file]);
  const answer = asking.get(key) ?? ask(window, project, file).finally(() => asking.delete(key));
  asking.set(key, answer);
  return answer;
}

async function ask(window: ShellWindow | null, project: string | undefined, file: string): Promise<boolean> {
  const choice = await shell.dialogs.message(window, {
    type: 'question',
    buttons: ['Cancel', 'Send File'],
    defaultId: 0,
    cancelId: 0,
    title: 'Send File',
    message: 'Send a file from outside the project?',
    detail: `This request sends ${file}.${project ? "\n\nIf you send it, this project won't ask about it again." : ''}`,
  });
  if (choice !== 1) return false;
  if (project)
    await changeJson(allowedFiles(), (stored) => ({
      ...(stored as object | undefined),
      [project]: [...allowedIn(stored, project), file],
    })).catch((failure) => appLogger.warn('state', 'An allowed file could not be noted', messageOf(failure)));
  return true;
}
