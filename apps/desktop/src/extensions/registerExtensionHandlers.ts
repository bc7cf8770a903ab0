import { type ExtensionRecord, extensionChannels, type PanelTab, pluginListChannels } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { registerChannels, registerUnavailable } from '../ipc/registerChannels';
import { tabLayout } from '../tabs/tabLayout';
import { activateTabInLayout, addTabToPanel, findTabInPanel } from '../windows/layout';
import { getAppState } from '../windows/windowManager';

/** No plugin can be installed yet, so the lists are those of the windows' states, which are empty. */
function registerPluginsListIpc(): void {
  registerChannels(pluginListChannels, { 'plugins:list': () => [], 'plugins:get': () => [] });
}

export function registerExtensionHandlers(): void {
  registerPluginsListIpc();
  registerUnavailable(extensionChannels, 'Installing and changing plugins', {
    'extensions:getAll': (event) => getAppState(event).extensions,
    'extensions:openDetails': openExtensionDetails,
  });
}

/** Shows the page of a plugin: the tab that it already has, or a new one. */
async function openExtensionDetails(event: IpcEvent, { id, name }: ExtensionRecord) {
  const { layout, save } = tabLayout(event, 'No layout found to open tab.');
  const tab: PanelTab = {
    id: `extensionDetails-${id}`,
    type: 'extensionDetails',
    title: name,
    source: id,
    directory: null,
    meta: { extensionId: id },
  };
  const existing = findTabInPanel(layout, 'main', tab);
  if (!existing && !addTabToPanel(layout, 'main', tab)) throw new Error('Main panel not found.');
  const { id: tabId } = existing ?? tab;
  activateTabInLayout(layout, 'main', tabId);
  await save();
  return { tabId, alreadyExists: Boolean(existing) };
}
