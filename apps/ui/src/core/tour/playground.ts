/*
 * Finds, creates and opens the playground project, which is told apart by a marker file inside it
 * and not by its name. The hook gives views a cached answer for the active project, while
 * `openPlaygroundProject` asks the bridge directly. That function rejects on failure;
 * `ensurePlaygroundOpen` wraps it for callers that just need a yes or no.
 */
import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { showFailure } from '../elements/showFailure';
import { PLAYGROUND_MARKER_FILE } from '../getting-started/gettingStartedSteps';
import { showProject } from '../panels/showProject';
import { useActiveProject } from '../project/useAppState';
import { fetchProjects } from '../project/useProjects';
import { useSettingsStore } from '../settings/settingsStore';

export const isPlayground = async (folder: string | null | undefined): Promise<boolean> =>
  Boolean(folder && (await bridge.files.getFileExist(folder, PLAYGROUND_MARKER_FILE)));

export function useIsPlaygroundProject(): boolean {
  const project = useActiveProject();
  const query = { queryKey: cacheKeys.isPlayground(project), queryFn: () => isPlayground(project) };
  // While the query is loading or after it failed there is no `true`, so the views that depend on
  // it stay hidden.
  return useQuery(query).data === true;
}

async function findOrCreatePlayground(projects: string[]): Promise<string> {
  const parent = useSettingsStore.getState().settings?.projects?.default_directory;
  const usual = parent && (await bridge.utils.pathJoin(parent, 'playground'));
  // The usual folder sorts to the front, since it compares as 0 - 1 = -1 against any other. The
  // rest keep their order, and the first with the marker wins.
  for (const folder of projects.toSorted((one, other) => Number(other === usual) - Number(one === usual)))
    if (await isPlayground(folder)) return folder;
  // The default directory is needed only for creating; an existing playground is found without it.
  if (!parent) throw new Error('Set a default project directory in Settings first.');
  const { projectPath } = await bridge.files.createPlayground(parent);
  if (!projectPath) throw new Error("Couldn't create the playground project.");
  return projectPath;
}

/** Makes the playground the window's project, and gives its folder. */
export async function openPlaygroundProject(): Promise<string> {
  const { projects, activeProject } = await fetchProjects();
  if (activeProject && (await isPlayground(activeProject))) return activeProject;
  const folder = await findOrCreatePlayground(projects);
  await showProject(folder);
  return folder;
}

export const ensurePlaygroundOpen = (): Promise<boolean> =>
  openPlaygroundProject().then(
    () => true,
    (failure) => {
      showFailure("Couldn't open the playground")(failure);
      return false;
    },
  );
