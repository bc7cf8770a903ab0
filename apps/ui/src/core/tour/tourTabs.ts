import type { PanelTab } from '@pelmor/contract';

/** The tour keeps out of sight on these. */
export const isStartScreen = (tab: PanelTab | null): boolean =>
  tab?.type === 'welcome' || tab?.type === 'projectSetup';

export const isPelmTab = (tab: PanelTab | null): boolean =>
  tab?.type === 'document' && /\.pelm$/i.test(tab.title);
