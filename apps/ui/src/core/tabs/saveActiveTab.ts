import { cachedActiveTab } from './panelTabs';
import { tabTypes } from './tabTypes';

/** Saves what the main panel shows, asking for a path where there is none. */
export async function saveActiveTab(): Promise<void> {
  const tab = cachedActiveTab('main');
  const outcome = tab && (await tabTypes[tab.type].drafts?.save(tab, { background: false }));
  if (outcome === 'failed') throw new Error(`${tab?.title} could not be written.`);
}
