import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { rememberPlace } from '../focus/rememberPlace';
import { fileName } from '../helpers/paths';
import { fetchProjects } from '../project/useProjects';
import { showTab } from '../tabs/panelTabs';

/** Without `force`, only for a project that has no documents yet and something to make them from. True when it shows. */
export async function openProjectSetupTab({ force = false } = {}): Promise<boolean> {
  const place = rememberPlace();
  const { activeProject } = await fetchProjects();
  if (!activeProject) return false;
  if (!force) {
    const { pelmCount, specs, envFiles } = await bridge.files.scanProjectSetup(activeProject);
    if (pelmCount > 0 || specs.length + envFiles.length === 0) return false;
  }
  // Right after a change of project, the cache still has the tabs of the one before.
  await refresh(cacheKeys.panelTabs('main'));
  await showTab('projectSetup', `Set up ${fileName(activeProject) || 'project'}`, place);
  await refresh(cacheKeys.tabContent(), cacheKeys.projectSetup());
  return true;
}
