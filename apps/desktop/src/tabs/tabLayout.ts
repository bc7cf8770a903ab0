import type { PanelLayout, WindowAppState } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { currentLayout, layoutHolding } from '../windows/layout';
import { getAppState, windowManager } from '../windows/windowManager';

export interface TabLayout {
  state: WindowAppState;
  layout: PanelLayout;
  save: () => Promise<void>;
}

/**
 * The layout that the asking window shows. What is asked about a tab may come when its window already shows the
 * next project: then it is the layout that holds the tab.
 */
export function tabLayout(event: IpcEvent | null, missing: string, ...tabIds: string[]): TabLayout {
  const state = getAppState(event);
  const layout = layoutHolding(state, tabIds) ?? currentLayout(state);
  if (!layout) throw new Error(missing);
  return { state, layout, save: () => windowManager.saveWindowState(state.id) };
}
