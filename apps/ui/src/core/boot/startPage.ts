import type { PageConnection } from '@pelmor/contract';
import { provideBridge } from '../bridge';
import { getQueryClient } from '../cache/queryClient';
import { registerFeatures } from '../feature/registerFeatures';
import { ignoreCapsLock } from '../focus/ignoreCapsLock';
import { keepMiddleClicksOut } from '../focus/keepMiddleClicksOut';
import { keepUndoAtFocus } from '../focus/keepUndoAtFocus';
import { followActs } from '../focus/rememberPlace';
import { followUserPresence } from '../helpers/userPresence';
import { versionQuery } from '../layout/AppLayout';
import { appStateQuery, shownProject } from '../project/useAppState';
import { sidebarTabsQuery } from '../sidebar/useSidebarTabs';
import { panelTabsQuery } from '../tabs/usePanelTabs';
import { features } from './features';
import { reportUnhandledRejections } from './reportUnhandledRejections';

/** All that has to stand before the first component renders. */
export async function startPage(connection: PageConnection): Promise<void> {
  followUserPresence();
  followActs();
  keepMiddleClicksOut();
  keepUndoAtFocus();
  ignoreCapsLock();
  provideBridge(connection, shownProject);
  reportUnhandledRejections();
  // First: its subscriptions take the place of earlier listeners on their channels.
  registerFeatures(features);
  await Promise.all([...features.map(({ start }) => start?.()), readFirstData()]);
}

/** What the first paint shows. A query that fails here is asked again by its component, which has the error. */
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
