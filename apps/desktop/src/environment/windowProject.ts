import type { ProjectState } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { choiceOf, projectOf } from '../windows/projectOf';
import { getAppState, windowManager } from '../windows/windowManager';

export interface WindowProject {
  root: string;
  /** What this window has chosen in the project, to be changed and saved. */
  state: ProjectState;
  /** The environment and the profile that the call means. */
  choice: ReturnType<typeof choiceOf>;
  save(): Promise<void>;
}

/** The project that a call means; without an event, that of the window that was focused last. */
export function windowProject(event?: IpcEvent | null): WindowProject | undefined {
  const root = projectOf(event);
  const state = root ? getAppState(event).directories[root] : undefined;
  if (!root || !state) return undefined;
  const choice = choiceOf(event);
  return { root, state, choice, save: () => windowManager.saveWindowState(windowManager.idOfSender(event)) };
}
