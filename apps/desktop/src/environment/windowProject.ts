import type { ProjectState } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { getAppState, windowManager } from '../windows/windowManager';

export interface WindowProject {
  root: string;
  /** What this window has chosen in the project, such as its active environment. */
  state: ProjectState;
  save(): Promise<void>;
}

/** The project of the window that asked; without an event, of the one that was focused last. */
export function windowProject(event?: IpcEvent | null): WindowProject | undefined {
  const { activeDirectory: root, directories } = getAppState(event);
  const state = root ? directories[root] : undefined;
  if (!root || !state) return undefined;
  return { root, state, save: () => windowManager.saveWindowState(windowManager.idOfSender(event)) };
}
