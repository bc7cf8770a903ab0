import type { IpcEvent, MessageOptions, ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { projectOf } from './projectOf';
import { windowManager } from './windowManager';

/** Who began an action, and in which project. */
export interface Asker {
  window: ShellWindow | null;
  project?: string | null;
}

export const askerOf = (event: IpcEvent): Asker => ({ window: event.window, project: projectOf(event) });

/**
 * Asks about a project. When the window shows another one by now, with files of the same names perhaps, the question
 * says which it means, and no key that is meant for something else agrees to it.
 */
export function askAbout({ window, project }: Asker, options: MessageOptions): Promise<number> {
  const shown = windowManager.getAllWindows().find((open) => open.window === window)?.state?.activeDirectory;
  if (!project || !window || shown === project)
    return shell.dialogs.message(window, { ...options, mayBeLate: true });
  const detail = [`This is about the project ${project}.`, options.detail].filter(Boolean).join('\n\n');
  return shell.dialogs.message(window, { ...options, detail, defaultId: options.cancelId, isUnasked: true });
}
