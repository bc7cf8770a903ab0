import type { PanelTab } from '@pelmor/contract';
import { cachedPanelTabs } from '../cache/cachedTabs';

/** "untitled.pelm", then "untitled-1.pelm" and so on, taking the first number that is free. */
export function nextUntitledTitle(titles: string[]): string {
  if (!titles.includes('untitled.pelm')) return 'untitled.pelm';
  let number = 1;
  while (titles.includes(`untitled-${number}.pelm`)) number += 1;
  return `untitled-${number}.pelm`;
}

export function nextUntitledTab(): PanelTab {
  const title = nextUntitledTitle(cachedPanelTabs('main').tabs.map((tab) => tab.title));
  return { id: crypto.randomUUID(), type: 'document', title, source: null };
}
