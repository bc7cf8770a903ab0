import type { PanelTab } from '@pelmor/contract';
import { cachedPanelTabs } from '../cache/cachedTabs';
import { showFailure } from '../elements/showFailure';
import { fileName } from '../helpers/paths';
import { cachedProject } from '../project/useAppState';
import { useSettingsStore } from '../settings/settingsStore';
import { confirmCloseWithUnsavedChanges } from './confirmCloseWithUnsavedChanges';
import { getTabTitle } from './getTabTitle';
import { addPanelTab, openPanelTab } from './panelTabs';

const tabFor = (path: string): PanelTab => ({
  id: crypto.randomUUID(),
  type: 'document',
  title: getTabTitle({ source: path, title: fileName(path) }),
  source: path,
  directory: null,
});

/**
 * Shows a file in the main panel and gives it the focus. A preview doesn't take the focus, and where the settings
 * want it, it takes the place of the last preview. False when it doesn't show.
 */
export async function openFileInMainTab(path: string, { isPreview = false } = {}): Promise<boolean> {
  const pending = isPreview && useSettingsStore.getState().settings?.editor?.pending_tabs === true;
  try {
    const { tabs } = cachedPanelTabs('main');
    // A file that is open already takes nobody's place.
    if (pending && !tabs.some(({ source }) => source === path)) {
      const preview = tabs.find((tab) => tab.pending);
      if (preview && !(await confirmCloseWithUnsavedChanges(preview))) return false;
    }
    const tab = { ...tabFor(path), ...(pending && { pending }) };
    const added = { panelId: 'main', tab, project: cachedProject() ?? undefined };
    await (isPreview ? addPanelTab(added) : openPanelTab(added));
    return true;
  } catch (failure) {
    showFailure(`${fileName(path)} could not be opened`)(failure);
    return false;
  }
}
