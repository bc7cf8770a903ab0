import type { PanelTab } from '@pelmor/contract';
import { bridge } from '../bridge';
import { cachedPanelTabs } from '../cache/cachedTabs';
import { useEditorStore } from '../drafts/useEditorStore';
import { showFailure } from '../elements/showFailure';
import { focusTabContent } from '../focus/useTabFocusStore';
import { fileName } from '../helpers/paths';
import { cachedProject } from '../project/useAppState';
import { useSettingsStore } from '../settings/settingsStore';
import { getTabTitle } from './getTabTitle';
import { addPanelTab } from './panelTabs';
import { tabTypes } from './tabTypes';
import { requestUnsavedPrompt } from './useUnsavedPromptStore';

const tabFor = (path: string): PanelTab => ({
  id: crypto.randomUUID(),
  type: 'document',
  title: getTabTitle({ source: path, title: fileName(path) }),
  source: path,
  directory: null,
});

/** Asks what becomes of a tab's edits before another takes its place. False when the tab has to stay. */
export async function confirmCloseWithUnsavedChanges(tab: PanelTab): Promise<boolean> {
  const { drafts } = tabTypes[tab.type];
  if (!drafts?.has(tab)) return true;
  const isLocked = tab.source !== null && (await bridge.project.isPathInsideLocked(tab.source));
  const answer = await requestUnsavedPrompt(tab.title || 'this file', isLocked);
  if (answer === 'discard') useEditorStore.getState().clearUnsaved(tab.id);
  if (answer !== 'save') return answer === 'discard';
  return (await drafts.save(tab, { background: false })) === 'saved';
}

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
    const tabId = await addPanelTab({
      panelId: 'main',
      tab: { ...tabFor(path), ...(pending && { pending }) },
      project: cachedProject() ?? undefined,
    });
    if (!isPreview) focusTabContent(tabId);
    return true;
  } catch (failure) {
    showFailure(`${fileName(path)} could not be opened`)(failure);
    return false;
  }
}
