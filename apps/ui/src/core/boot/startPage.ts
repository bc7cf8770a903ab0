import { createBridge, type PageConnection } from '@pelmor/contract';
import { provideBridge } from '../bridge';
import { answerUnsavedTabs } from '../events/answerUnsavedTabs';
import { clearDeletedEnvironment } from '../events/clearDeletedEnvironment';
import { relayCoreEvents } from '../events/relayCoreEvents';
import { showCoreToasts } from '../events/showCoreToasts';
import { followCore } from '../explorer/followCore';
import { followChangedFiles } from '../file-system/followFiles';
import { keepUntitledDrafts } from '../file-system/keepUntitledDrafts';
import { answerMenu } from '../layout/answerMenu';
import { closeLogsWhenOff } from '../layout/closeLogsWhenOff';
import { showTextMenus } from '../layout/showTextMenus';
import { startSettings } from '../settings/settingsStore';

/** All that has to stand before the first component renders. */
export async function startPage(connection: PageConnection): Promise<void> {
  provideBridge(createBridge(connection));
  // First: these take the place of earlier listeners on their channels.
  relayCoreEvents();
  showCoreToasts();
  answerUnsavedTabs();
  answerMenu();
  clearDeletedEnvironment();
  closeLogsWhenOff();
  showTextMenus();
  followChangedFiles();
  followCore();
  keepUntitledDrafts();
  await startSettings();
}
