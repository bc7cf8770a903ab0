/*
 * Registers the `welcome` tab type and, at start, sets off two tasks that don't wait for each
 * other. One opens the Start tab on a first run; the other loads the tab's code and content early
 * if it is already the active one.
 */
import { preloadable } from '@pelmor/sdk/ui';
import { BookOpen } from 'lucide-react';
import { bridge } from '../bridge';
import { getQueryClient } from '../cache/queryClient';
import { showFailure } from '../elements/showFailure';
import type { Feature } from '../feature/Feature';
import { rememberPlace } from '../focus/rememberPlace';
import { useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import { usePanelStore } from '../panels/usePanelStore';
import { showTab } from '../tabs/panelTabs';
import type { TabScreenProps } from '../tabs/tabTypes';
import { tabContentQuery } from '../tabs/useActiveTabContent';
import { panelTabsQuery } from '../tabs/usePanelTabs';

const screen = preloadable<TabScreenProps>(() => import('./StartTab'));

async function startFirstRun(): Promise<void> {
  // Just an exact `false` means a first run; any other answer leaves the window as it is.
  if ((await bridge.state.getOnboarding()) !== false) return;
  usePanelStore.getState().closeLeftPanel();
  useGettingStartedStore.getState().begin();
  // Loaded before the tab is shown, so that it doesn't appear while its code is still missing.
  await Promise.all([screen.preload(), getQueryClient().fetchQuery(panelTabsQuery('main'))]);
  await showTab('welcome', 'Start', rememberPlace());
  // Comes last, so a failure in an earlier step leaves the onboarding unrecorded.
  await bridge.state.updateOnboarding(true);
}

/** While the plugins load, so that a window that opens on the Start tab has it in its first paint. */
async function preloadIfShown(): Promise<void> {
  const cache = getQueryClient();
  // Without a tab list both names are undefined, no tab is found and nothing is preloaded.
  const { tabs, activeTabId } = (await cache.fetchQuery(panelTabsQuery('main'))) ?? {};
  const tab = tabs?.find(({ id }) => id === activeTabId);
  if (tab?.type !== 'welcome') return;
  await Promise.all([screen.preload(), cache.prefetchQuery(tabContentQuery('main', tab))]);
}

export const startFeature = {
  tabTypes: { welcome: { title: 'Start', icon: BookOpen, screen } },
  start() {
    startFirstRun().catch(showFailure('The first start could not be completed'));
    // What fails here is asked for again when the tab shows.
    preloadIfShown().catch(() => {});
  },
} satisfies Feature;
