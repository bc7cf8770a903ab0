/*
 * Puts the two history panels into the left and right sidebars and keeps their tabs in step with
 * the history setting. Each view wraps its panel in `WhenChosen`, which mounts it when its tab is
 * first active and from then on only tells it whether it is shown. `start` watches the settings
 * store, passes a changed switch to the core and then refreshes the cached tabs.
 */
import type { SidebarId, SidebarTabType } from '@pelmor/contract';
import { preloadable } from '@pelmor/sdk/ui';
import { History } from 'lucide-react';
import { type ComponentType, useState } from 'react';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import type { Feature } from '../feature/Feature';
import { useSettingsStore } from '../settings/settingsStore';
import { useSidebarTabs } from '../sidebar/useSidebarTabs';

/**
 * The dynamic import keeps the panel's module out of this one's loading; its named export is
 * handed on as `default`.
 */
const GlobalHistoryPanel = preloadable(async () => ({
  default: (await import('./panels/GlobalHistoryPanel')).GlobalHistoryPanel,
}));
const FileHistoryPanel = preloadable(async () => ({
  default: (await import('./panels/FileHistoryPanel')).FileHistoryPanel,
}));

interface WhenChosenProps {
  side: SidebarId;
  type: SidebarTabType;
  Panel: ComponentType<{ isShown: boolean }>;
}

/** A history may be 100 MB: no panel is loaded before it is first chosen, and a hidden one reads nothing. */
function WhenChosen({ side, type, Panel }: WhenChosenProps) {
  const { data } = useSidebarTabs(side);
  const isShown = data?.tabs.find(({ id }) => id === data.activeTabId)?.type === type;
  const [wasShown, setWasShown] = useState(false);
  // Set while rendering, which React answers by rendering again at once; the check on `wasShown`
  // ends that loop. It never goes back to false, so a panel keeps its state while another tab is
  // active.
  if (isShown && !wasShown) setWasShown(true);
  return wasShown && <Panel isShown={isShown} />;
}

/** Both sidebar tabs exist while history is switched on. */
function syncHistorySidebar(): void {
  // Undefined at first, so that the first settings to arrive are sent even when history is off.
  let applied: boolean | undefined;
  const apply = async () => {
    const { settings } = useSettingsStore.getState();
    const enabled = Boolean(settings?.history?.enabled);
    if (!settings || enabled === applied) return;
    // Set ahead of the await: the store calls `apply` on other changes too, and those must not
    // send the same value again meanwhile.
    applied = enabled;
    await bridge.sidebar.setHistoryEnabled(enabled);
    await refresh(cacheKeys.sidebarTabs());
  };
  // Subscribed before the direct call, which covers settings that are loaded already.
  useSettingsStore.subscribe(apply);
  void apply();
}

export const historyFeature = {
  sidebarViews: {
    globalHistory: {
      title: 'Global History',
      icon: History,
      side: 'left',
      view: () => <WhenChosen side="left" type="globalHistory" Panel={GlobalHistoryPanel} />,
    },
    history: {
      title: 'History',
      icon: History,
      side: 'right',
      view: () => <WhenChosen side="right" type="history" Panel={FileHistoryPanel} />,
    },
  },
  start: syncHistorySidebar,
} satisfies Feature;
