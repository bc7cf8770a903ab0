/*
 * Renders the views of a side next to each other and hides all but the one to show. Built-in views
 * come from the table of tab types, plugin views from the plugin store, and both are brought to
 * one shape before drawing. On the left, the search view covers the active one while a search is
 * on.
 */
import type { SidebarId } from '@pelmor/contract';
import { type ReactNode, Suspense } from 'react';
import { usePluginStore } from '../../plugins/usePluginStore';
import { ErrorBoundary } from '../elements/ErrorBoundary';
import { Later } from '../elements/Later';
import { Slot } from '../slots/Slot';
import { sidebarTabTypes } from './sidebarTabTypes';
import { useShownSidebarTabs } from './useShownSidebarTabs';

/** Keeps every view of a side mounted, so that switching between them loses nothing. */
export function SidebarViews({ side }: { side: SidebarId }): ReactNode {
  const { tabs, activeTabId, showsSearch } = useShownSidebarTabs(side);
  const pluginTabs = usePluginStore((store) => store.sidebar[side]);
  // Undefined when the active id belongs to a tab that isn't shown; then no view is active.
  const active = tabs.find(({ tab }) => tab.id === activeTabId)?.tab;

  // These don't depend on the side's tab list, so a built-in view has its place even without a tab
  // in the bar.
  const builtIn = Object.entries(sidebarTabTypes)
    .filter(([, type]) => type.side === side)
    .map(([name, { view }]) => ({ key: name, View: view, isActive: active?.type === name }));
  // A plugin's view needs both a tab with its key and a component; otherwise the empty array makes
  // flatMap drop it. `content` wins over `component`.
  const custom = pluginTabs.flatMap(({ id, content, component }) => {
    const tab = tabs.find(({ tab: { type, meta } }) => type === 'custom' && meta?.customTabKey === id)?.tab;
    const View = content ?? component;
    return tab && View ? { key: tab.id, View, isActive: tab.id === active?.id } : [];
  });

  // Later gets isActive without regard to the search, so a view that the search covers still
  // counts as shown.
  return (
    <>
      {[...builtIn, ...custom].map(({ key, View, isActive }) => (
        <div key={key} className="h-full" hidden={!isActive || showsSearch}>
          <Later isShown={isActive}>
            <ErrorBoundary>
              <Suspense>
                <View />
              </Suspense>
            </ErrorBoundary>
          </Later>
        </div>
      ))}
      {side === 'left' && (
        <div className="h-full" hidden={!showsSearch}>
          <Later isShown={showsSearch}>
            <Slot name="searchView" />
          </Later>
        </div>
      )}
    </>
  );
}
