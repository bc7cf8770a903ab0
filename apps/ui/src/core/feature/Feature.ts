import type { PanelTabType } from '@pelmor/contract';
import type { Command } from '../commands/command';
import type { Reactions } from '../events/coreEvents';
import type { SidebarTabTypes } from '../sidebar/sidebarTabTypes';
import type { SlotItem } from '../slots/Slot';
import type { DocumentEditorType, DocumentPreview } from '../tabs/documentViews';
import type { TabTypeDescription } from '../tabs/tabTypes';

/**
 * All that a feature adds to the window. Its `feature.ts` is loaded before the first paint, so it imports screens with
 * `lazy` and libraries not at all. Declare it with `satisfies Feature`: the list checks that every tab type has a row.
 */
export interface Feature {
  commands?: Command[];
  tabTypes?: Partial<Record<PanelTabType, TabTypeDescription>>;
  sidebarViews?: SidebarTabTypes;
  /** Components for the status bar, the title bar and the other `Slots`. */
  items?: SlotItem[];
  editors?: DocumentEditorType[];
  usePreview?: DocumentPreview;
  coreEvents?: Reactions;
  /** Runs once the bridge stands. The first paint waits for a promise that it returns. */
  start?: () => unknown;
  /** Runs after the first paint, to load what will be needed soon. */
  whenIdle?: () => Promise<unknown>;
}
