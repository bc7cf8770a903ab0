import type { PanelTab } from '@pelmor/contract';
import { cachedPanelTabs } from '../cache/cachedTabs';

/** For an untitled tab, to which the variables of another document's folders apply. */
export const withVariablesOf = (tab: PanelTab, variablesFile: string | undefined): PanelTab =>
  variablesFile ? { ...tab, meta: { ...tab.meta, variablesFile } } : tab;

export function variablesFileOf(tabId: string | undefined): string | undefined {
  const file = cachedPanelTabs('main').tabs.find(({ id }) => id === tabId)?.meta?.variablesFile;
  return typeof file === 'string' ? file : undefined;
}
