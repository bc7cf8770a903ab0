import { cachedActiveTab } from '../cache/cachedTabs';
import { commitFocusedField } from '../focus/commitFocusedField';
import { tabTypes } from './tabTypes';

/** Saves what the main panel shows, asking for a path where there is none. */
export async function saveActiveTab(): Promise<void> {
  commitFocusedField();
  const tab = cachedActiveTab('main');
  if (tab) await tabTypes[tab.type].drafts?.save(tab, { background: false });
}
