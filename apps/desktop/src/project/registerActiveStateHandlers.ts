import { activeDirectoryChannels, activeTabChannels } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { registerChannels } from '../ipc/registerChannels';
import { windowManager } from '../windows/windowManager';
import { activeTabs, changeActiveTabs, readActiveState, tabChanges } from './activeState';

function idOf(event: IpcEvent): string {
  const id = windowManager.idOfSender(event);
  if (!id) throw new Error('No window ID available');
  return id;
}

export function registerActiveDirectoryHandlers(): void {
  registerChannels(activeDirectoryChannels, {
    'directory:getActive': async (event) => (await readActiveState(idOf(event))).activeDirectory ?? null,
    'directory:setActive': async (event, path) => {
      await windowManager.setActiveDirectory(idOf(event), path);
    },
    'active:getDocument': async (event) =>
      activeTabs(await readActiveState(idOf(event))).find((tab) => tab.isActive)?.filePath ?? null,
    'active:setDocument': async (event, filePath) => {
      await changeActiveTabs(idOf(event), tabChanges.activate(filePath));
    },
  });
}

export function registerActiveTabHandlers(): void {
  registerChannels(activeTabChannels, {
    'active:getTabs': async (event) => activeTabs(await readActiveState(idOf(event))),
    'active:addTab': (event, filePath) => announce(event, tabChanges.add(filePath)),
    'active:activateTab': (event, filePath) => announce(event, tabChanges.activate(filePath)),
    'active:closeTab': (event, filePath) => change(event, tabChanges.close(filePath)),
    'active:closeAllTabs': (event) => change(event, tabChanges.closeAll()),
    'active:closeTabsToRight': (event, filePath) => change(event, tabChanges.closeToRight(filePath)),
    'active:closeOtherTabs': (event, filePath) => change(event, tabChanges.closeOthers(filePath)),
    'active:setTabDirty': (event, filePath, isDirty) => change(event, tabChanges.setDirty(filePath, isDirty)),
  });
}

type Change = Parameters<typeof changeActiveTabs>[1];

async function change(event: IpcEvent, tabChange: Change): Promise<void> {
  await changeActiveTabs(idOf(event), tabChange);
}

async function announce(event: IpcEvent, tabChange: Change): Promise<void> {
  const tabs = await changeActiveTabs(idOf(event), tabChange);
  if (tabs) event.page.send('tabs:changed', tabs);
}
