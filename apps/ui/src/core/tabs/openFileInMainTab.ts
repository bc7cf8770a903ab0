import type { PanelTab } from '@pelmor/contract';
import { showFailure } from '../elements/showFailure';
import type { Place } from '../focus/rememberPlace';
import { fileName } from '../helpers/paths';
import { useSettingsStore } from '../settings/settingsStore';
import { getTabTitle } from './getTabTitle';
import { addPanelTab, openPanelTab } from './panelTabs';

const tabFor = (path: string, title: string): PanelTab => ({
  id: crypto.randomUUID(),
  type: 'document',
  title: getTabTitle({ source: path, title }),
  source: path,
  directory: null,
});

/** Shows any file, also one outside the project, in a tab with the focus. The caller tells of a failure. */
export async function openFileWhereItLies(path: string, place: Place, title = fileName(path)): Promise<void> {
  await openPanelTab({ panelId: 'main', tab: tabFor(path, title), place });
}

interface Options {
  place: Place;
  /** Where the settings want it, it takes the place of the last preview. */
  isPreview?: boolean;
  takesFocus?: boolean;
}

/** Shows a file in the main panel. False when it doesn't show, since that failed or the user has gone on. */
export async function openFileInMainTab(path: string, options: Options): Promise<boolean> {
  const { place, isPreview = false, takesFocus = !isPreview } = options;
  const pending = isPreview && useSettingsStore.getState().settings?.editor?.pending_tabs === true;
  const tab = { ...tabFor(path, fileName(path)), ...(pending && { pending }) };
  try {
    const { isShown } = await (takesFocus ? openPanelTab : addPanelTab)({ panelId: 'main', tab, place });
    return isShown;
  } catch (failure) {
    showFailure(`${fileName(path)} could not be opened`)(failure);
    return false;
  }
}
