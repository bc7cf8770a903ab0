import type { PanelTab, PanelTabType, TabContent } from '@pelmor/contract';
import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';
import type { TabDrafts } from '../drafts/tabDrafts';

export interface TabScreenProps {
  panelId: string;
  tab: PanelTab;
  content: TabContent;
}

export interface TabTypeDescription {
  /** Of a tab that exists once. */
  title: string;
  icon: LucideIcon;
  /** Load it with `lazy`. Documents have none: `DocumentsLayer` keeps their editors. */
  screen?: ComponentType<TabScreenProps>;
  /** One screen serves all tabs of the type, and stays mounted while the user goes from one to another. */
  sharesScreen?: boolean;
  /** The other types show something that there is only once, such as the settings. */
  canBeDuplicated?: boolean;
  /** For a type in which something can be typed and lost. */
  drafts?: TabDrafts;
}

/** Filled by the features, before the first paint: the tab bars, the panels and the questions about unsaved work read it. */
export const tabTypes = {} as Record<PanelTabType, TabTypeDescription>;
