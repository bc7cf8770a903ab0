/*
 * Looks up a plugin's panel by the tab's key and renders its view, or a message if there is none.
 */
import type { ReactNode } from 'react';
import { usePluginStore } from '../../plugins/usePluginStore';
import type { TabScreenProps } from './tabTypes';

/** A panel that a plugin registered. */
export function CustomTab({ panelId, content }: TabScreenProps): ReactNode {
  const panels = usePluginStore((store) => store.panels[panelId]);
  const panel = panels?.find(({ id }) => id === content.customTabKey);
  // `content` wins over `component` when a panel has both.
  const View = panel?.content ?? panel?.component;
  if (!View) {
    return (
      <p className="flex h-full items-center justify-center text-text-muted">Panel component not available</p>
    );
  }
  return <View />;
}
