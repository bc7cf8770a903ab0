import { createBridge, type PageConnection } from '@pelmor/contract';
import { provideBridge } from '../bridge';
import { answerUnsavedTabs } from '../events/answerUnsavedTabs';
import { clearDeletedEnvironment } from '../events/clearDeletedEnvironment';
import { relayCoreEvents } from '../events/relayCoreEvents';
import { showCoreToasts } from '../events/showCoreToasts';
import { followCore } from '../explorer/followCore';
import { followChangedFiles } from '../file-system/followFiles';
import { keepDrafts } from '../file-system/keepDrafts';
import { versionQuery } from '../layout/AppLayout';
import { answerMenu } from '../layout/answerMenu';
import { closeLogsWhenOff } from '../layout/closeLogsWhenOff';
import { showTextMenus } from '../layout/showTextMenus';
import { appStateQuery } from '../project/useAppState';
import { startSettings } from '../settings/settingsStore';
import { sidebarTabsQuery } from '../sidebar/useSidebarTabs';
import { focusNewDocuments } from '../tabs/focusNewDocuments';
import { panelTabsQuery } from '../tabs/usePanelTabs';
import { getQueryClient } from './queryClient';
import { tellFailures } from './tellFailures';

/** All that has to stand before the first component renders. */
export async function startPage(connection: PageConnection): Promise<void> {
  provideBridge(createBridge(connection));
  tellFailures();
  // First: these take the place of earlier listeners on their channels.
  relayCoreEvents();
  showCoreToasts();
  answerUnsavedTabs();
  answerMenu();
  clearDeletedEnvironment();
  closeLogsWhenOff();
  showTextMenus();
  followChangedFiles();
  followCore();
  focusNewDocuments();
  await Promise.all([startSettings(), readFirstData(), keepDrafts()]);
}

/** What the first look shows. A query that fails here is asked again by its component, which has the error. */
async function readFirstData(): Promise<void> {
  const cache = getQueryClient();
  await Promise.all([
    cache.prefetchQuery(appStateQuery),
    cache.prefetchQuery(versionQuery),
    cache.prefetchQuery(panelTabsQuery('main')),
    cache.prefetchQuery(panelTabsQuery('bottom')),
    cache.prefetchQuery(sidebarTabsQuery('left')),
    cache.prefetchQuery(sidebarTabsQuery('right')),
  ]);
}
