import type { ProjectState } from '@pelmor/contract';
import { hasProfile, sectionKeyOf } from '@pelmor/engine/node';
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

type Choice = Pick<ProjectState, 'activeEnv' | 'activeProfile' | 'isPrivateProfile'>;

/**
 * A profile whose public file is gone gives way to "default". Its environment stays chosen, and missing: "default" may have
 * one of the same name for another server.
 */
export function heldChoice(project: string, { activeEnv, activeProfile, isPrivateProfile }: Choice): Choice {
  if (!activeProfile || hasProfile(project, activeProfile, isPrivateProfile))
    return { activeEnv, activeProfile };
  return {
    activeEnv: activeEnv && sectionKeyOf(project, { activeEnv, activeProfile }),
    activeProfile: undefined,
  };
}

/** The environment and the profile that a call means. */
export function choiceOf(event?: IpcEvent | null, project = projectOf(event)): Choice {
  const state = project ? getAppState(event).directories[project] : undefined;
  const chosen = project && state ? heldChoice(project, state) : undefined;
  const said = event?.scope?.project === project ? event?.scope : undefined;
  const { activeEnv = chosen?.activeEnv, activeProfile = chosen?.activeProfile } = said ?? {};
  return { activeEnv: activeEnv || undefined, activeProfile: activeProfile || undefined };
}
