import type { LayoutPanel, PanelLayout, PanelTab } from '@pelmor/contract';
import { bridge } from '../bridge';

export type SaveOutcome = 'saved' | 'cancelled' | 'refused' | 'failed';

/** How a type of tab keeps and saves what the user typed; each type that can be edited brings its own. */
export interface TabDrafts {
  has: (tab: PanelTab) => boolean;
  /** For a type that saves by itself: carries out what is pending, so that the user is asked only about what failed. */
  flush?: (tab: PanelTab) => Promise<unknown>;
  /** The user closes the tab without saving. Documents have none: the core asks about those. */
  discard?: (tab: PanelTab) => void;
  /** Reports its own failures. `background` saves ask nothing; others may ask for a path or say why they refused. */
  save: (tab: PanelTab, options: { background: boolean }) => Promise<SaveOutcome>;
}

const panelsOf = (layout: PanelLayout): LayoutPanel[] =>
  layout.type === 'panel' ? [layout] : layout.children.flatMap(panelsOf);

/** The tabs of every panel in every project of the window: a project that isn't shown keeps its drafts. */
export async function allTabs(): Promise<PanelTab[]> {
  const { directories, unsaved } = await bridge.state.get();
  const layouts = [unsaved.layout, ...Object.values(directories).map(({ layout }) => layout)];
  return layouts.flatMap(panelsOf).flatMap(({ tabs }) => tabs);
}
