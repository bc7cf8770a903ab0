import { useSyncExternalStore } from 'react';
import type { PanelId } from '../cache/cachedTabs';

/** The panel whose tabs the keys act on: the one with the focus, else the main one. */
export function focusedPanel(): PanelId {
  const panel = document.activeElement?.closest('[data-panel]')?.getAttribute('data-panel');
  return panel === 'bottom' ? 'bottom' : 'main';
}

function followFocus(onChange: () => void): () => void {
  const events = ['focusin', 'focusout'];
  for (const name of events) document.addEventListener(name, onChange);
  return () => {
    for (const name of events) document.removeEventListener(name, onChange);
  };
}

export const useFocusedPanel = (): PanelId => useSyncExternalStore(followFocus, focusedPanel);
