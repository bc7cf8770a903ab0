import { cachedPanelTabs } from '../cache/cachedTabs';
import { draftOf } from '../drafts/openTexts';
import { saveTabById } from '../drafts/saveDocumentTab';
import { TOUR_FILE_NAMES } from '../getting-started/gettingStartedSteps';
import { relativePath } from '../helpers/paths';
import { cachedProject } from '../project/useAppState';
import { isPlayground } from './playground';

/** Later steps link to and commit what earlier ones typed. Another project's documents of these names are left alone. */
export async function saveTourFiles(): Promise<void> {
  const project = cachedProject();
  const edited = cachedPanelTabs('main').tabs.filter(
    ({ id, source }) =>
      source && TOUR_FILE_NAMES.has(relativePath(project, source) ?? '') && draftOf(id) !== undefined,
  );
  if (edited.length > 0 && (await isPlayground(project)))
    await Promise.allSettled(edited.map(({ id }) => saveTabById(id)));
}
