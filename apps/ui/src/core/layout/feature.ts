/*
 * Gathers the frame's commands, its tab types and its start-up work into one feature. `start`
 * first registers the listeners, then begins to load settings and drafts, and hands back a promise
 * for both. The menu listeners that it registers run commands by name, among them those of this
 * same feature.
 */
import { File, PanelsTopLeft } from 'lucide-react';
import { followChangedFiles } from '../drafts/followFiles';
import { keepDrafts } from '../drafts/keepDrafts';
import { documentDrafts } from '../drafts/saveDocumentTab';
import { onCoreEvent } from '../events/relayCoreEvents';
import { showCoreToasts } from '../events/showCoreToasts';
import type { Feature } from '../feature/Feature';
import { startSettings } from '../settings/settingsStore';
import { answerUnsavedTabs } from '../tabs/answerUnsavedTabs';
import { CustomTab } from '../tabs/CustomTab';
import { focusNewDocuments } from '../tabs/openNewDocument';
import { keepEditedPreviews } from '../tabs/panelTabs';
import { tabCommands } from '../tabs/tabCommands';
import { answerMenu } from './answerMenu';
import { closeLogsWhenOff } from './closeLogsWhenOff';
import { closeProject } from './closeProject';
import { showTextMenus } from './showTextMenus';
import { windowCommands } from './windowCommands';

function start(): Promise<unknown> {
  showCoreToasts();
  answerUnsavedTabs();
  answerMenu();
  closeLogsWhenOff();
  showTextMenus();
  followChangedFiles();
  focusNewDocuments();
  keepEditedPreviews();
  // The promise of `closeProject` is dropped on purpose: the listener has nobody to hand it to.
  onCoreEvent('directory:close-project', () => void closeProject());
  // Both begin at once, and the result rejects as soon as either does; the listeners registered
  // above stay in place then.
  return Promise.all([startSettings(), keepDrafts()]);
}

/** What the frame itself adds to its tables. */
export const frameFeature = {
  commands: [...windowCommands, ...tabCommands],
  tabTypes: {
    document: { title: 'Document', icon: File, canBeDuplicated: true, drafts: documentDrafts },
    custom: { title: 'Plugin', icon: PanelsTopLeft, canBeDuplicated: true, screen: CustomTab },
  },
  start,
} satisfies Feature;
