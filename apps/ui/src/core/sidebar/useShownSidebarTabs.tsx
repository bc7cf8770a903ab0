import type { SidebarId, SidebarTab } from '@pelmor/contract';
import type { ReactNode } from 'react';
import { usePluginStore } from '../../plugins/usePluginStore';
import { resolveCustomTabIcon } from '../elements/NamedIcon';
import { useSearchPanelStore } from '../find-bar/useSearchPanelStore';
import { sidebarTabTypes } from './sidebarTabTypes';
import { useSidebarTabs } from './useSidebarTabs';

interface ShownSidebarTab {
  tab: SidebarTab;
  title: string;
  icon: (size: number) => ReactNode;
}

/** A side's tabs as its bar and its header show them; a plugin's tab only once the plugin has brought its view. */
export function useShownSidebarTabs(side: SidebarId) {
  const { data } = useSidebarTabs(side);
  const pluginTabs = usePluginStore((store) => store.sidebar[side]);
  const isSearching = useSearchPanelStore((store) => store.isSearching);

  const tabs = (data?.tabs ?? []).flatMap((tab): ShownSidebarTab | [] => {
    if (tab.type !== 'custom') {
      const type = sidebarTabTypes[tab.type];
      if (!type) return [];
      const { title, icon: Icon, Badge } = type;
      return {
        tab,
        title,
        icon: (size) => (
          <>
            <Icon size={size} strokeWidth={size > 16 ? 1.5 : 2} />
            {Badge && <Badge />}
          </>
        ),
      };
    }
    const plugin = pluginTabs.find(({ id }) => id === tab.meta?.customTabKey);
    if (!plugin) return [];
    return { tab, title: plugin.title ?? plugin.id, icon: (size) => resolveCustomTabIcon(plugin.icon, size) };
  });
  const activeTabId = data?.activeTabId ?? null;
  // Find in files is part of the first left tab.
  const showsSearch = side === 'left' && isSearching && data?.tabs[0]?.id === activeTabId;
  return { tabs, activeTabId, showsSearch };
}
