import { cachedActiveTab } from '../cache/cachedTabs';
import { finishBeforeClosing } from '../drafts/finishBeforeClosing';
import { commitFocusedField } from '../focus/commitFocusedField';
import { tabTypes } from './tabTypes';

/** Saves what the main panel shows, asking for a path where there is none. */
export async function saveActiveTab(): Promise<void> {
  commitFocusedField();
  const tab = cachedActiveTab('main');
  const saving = tab && tabTypes[tab.type].drafts?.save(tab, { background: false });
  // One without a file waits for the user, who is asked about it again.
  await (tab?.source && saving ? finishBeforeClosing(saving) : saving);
}
