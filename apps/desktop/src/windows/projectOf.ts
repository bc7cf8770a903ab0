import type { ProjectState } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { getAppState } from './windowManager';

/**
 * The project that a call means, which the window may have left since. Without a call or a word of it, the one that
 * the window shows. Handlers ask this, never `activeDirectory`.
 */
export function projectOf(event?: IpcEvent | null): string | null {
  const { activeDirectory, directories } = getAppState(event);
  const project = event?.scope?.project;
  if (project === undefined) return activeDirectory || null;
  if (project && !Object.hasOwn(directories, project))
    throw new Error(`${project} isn't open in this window.`);
  return project;
}

/** The environment and the profile that a call means. */
export function choiceOf(
  event?: IpcEvent | null,
  project = projectOf(event),
): Pick<ProjectState, 'activeEnv' | 'activeProfile'> {
  const chosen = project ? getAppState(event).directories[project] : undefined;
  const said = event?.scope?.project === project ? event?.scope : undefined;
  const { activeEnv = chosen?.activeEnv, activeProfile = chosen?.activeProfile } = said ?? {};
  return { activeEnv: activeEnv || undefined, activeProfile: activeProfile || undefined };
}
