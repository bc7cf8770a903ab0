import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { switchActiveProject } from '../project/useProjects';
import { showLeftPanel } from './leftPanel';

/** Goes to a project that the user hasn't seen yet, with its files in sight. */
export async function showProject(folder: string): Promise<void> {
  await switchActiveProject(folder);
  showLeftPanel();
  await refresh(cacheKeys.tabContent());
}
