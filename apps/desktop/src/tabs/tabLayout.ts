import type { PanelLayout, WindowAppState } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { currentLayout } from '../windows/layout';
import { getAppState, windowManager } from '../windows/windowManager';

export interface TabLayout {
  state: WindowAppState;
  layout: PanelLayout;
  save: () => Promise<void>;
}

/** The layout that the asking window shows. */
export function tabLayout(event: IpcEvent | null, missing: string): TabLayout {
  const state = getAppState(event);
  const layout = currentLayout(state);
  if (!layout) throw new Error(missing);
  return { state, layout, save: () => windowManager.saveWindowState(state.id) };
}
