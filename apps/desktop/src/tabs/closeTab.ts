/*
 * Closes a tab in steps that may each stop it: unsaved text is found, the user is asked, the tab
 * leaves its panel, its draft is deleted and the listeners are told. Unsaved text comes from the
 * caller or, failing that, from the autosaved draft. A locked project offers only to discard, any
 * other also to save.
 */
import {
  type ClosingDraft,
  hasDraftCopies,
  type PanelLayout,
  type PanelTab,
  type WindowAppState,
} from '@pelmor/contract';
import type { ShellWindow } from '@pelmor/shell';
import { isLockedInWindow } from '../project/isLockedInWindow';
import { shell } from '../shell';
import { deleteAutosave, readAutosave } from '../windows/autosave';
import { removeTabFromPanel } from '../windows/layout';
import { saveClosingDraft } from '../windows/unsavedTabs';

export type UnsavedText = Omit<ClosingDraft, 'tab'>;

const listeners: ((tab: PanelTab) => void)[] = [];

/** Called with every tab that has closed for good: what ran for it ends. */
export const onTabClosed = (listener: (tab: PanelTab) => void): void => {
  listeners.push(listener);
};

/** Asks about unsaved text and closes the tab; false when the user keeps it. */
export async function closeTab(
  state: WindowAppState,
  layout: PanelLayout,
  panelId: string,
  tab: PanelTab,
  given: UnsavedText | undefined,
  parent: ShellWindow | null,
): Promise<boolean> {
  // Undefined means that there is nothing to ask about, as for every tab that isn't a document.
  const unsaved = tab.type === 'document' ? (given ?? (await unseenDraft(tab))) : undefined;
  if (unsaved !== undefined) {
    const mayClose = (await isLockedInWindow(state, tab.source))
      ? await confirmDiscard(tab, parent)
      : await offerSave(tab, unsaved, parent);
    if (!mayClose) return false;
  }
  // The draft is deleted only after this has succeeded, so a tab that can't be removed keeps its
  // text.
  if (!removeTabFromPanel(layout, panelId, tab.id)) {
    throw new Error(`Failed to remove tab with id ${tab.id} from panel ${panelId}.`);
  }
  if (hasDraftCopies(tab)) await deleteAutosave(tab.id);
  for (const listener of listeners) listener(tab);
  return true;
}

/** A page only knows the drafts that it has shown since it was opened. */
async function unseenDraft(tab: PanelTab): Promise<UnsavedText | undefined> {
  const draft = await readAutosave(tab);
  // For a tab with a file even an empty draft counts, since the user may have deleted all the
  // text. For an untitled one, blank text isn't worth a question.
  return draft && (tab.source || draft.text.trim() !== '') ? draft : undefined;
}

async function confirmDiscard({ title }: PanelTab, parent: ShellWindow | null): Promise<boolean> {
  const choice = await shell.dialogs.message(parent, {
    type: 'warning',
    buttons: ['Discard', 'Cancel'],
    defaultId: 0,
    cancelId: 1,
    title: 'Project Locked',
    message: `Discard unsaved changes to ${title}?`,
    detail: "The project is locked, so these changes can't be saved. Closing the tab will discard them.",
    mayBeLate: true,
  });
  // The answer is an index into the buttons; Cancel and a dismissed dialog give 1 and keep the
  // tab.
  return choice === 0;
}

async function offerSave(tab: PanelTab, unsaved: UnsavedText, parent: ShellWindow | null): Promise<boolean> {
  const choice = await shell.dialogs.message(parent, {
    type: 'warning',
    buttons: ['Save', "Don't Save", 'Cancel'],
    defaultId: 0,
    cancelId: 2,
    title: 'Unsaved Changes',
    message: `Do you want to save changes made to ${tab.title}?`,
    detail: "Your changes will be lost if you don't save them.",
    mayBeLate: true,
  });
  // "Don't Save" is 1 and lets the tab close; Cancel is 2 and keeps it open.
  if (choice !== 0) return choice === 1;
  // Saving goes through the parent window, so without one the answer is false and the tab stays
  // open with its draft.
  return parent !== null && saveClosingDraft(parent, { tab, ...unsaved });
}
