import { cachedActiveTab } from '../cache/cachedTabs';
import type { Command } from '../commands/command';
import { focusedPanel } from '../focus/focusedPanel';
import { isMac } from '../helpers/isMac';
import { reloadTabContent } from './panelTabs';
import { closePanelTab, moveActiveTab, showNeighbour } from './tabActions';

async function closeActiveTab(): Promise<void> {
  const panelId = focusedPanel();
  const tab = cachedActiveTab(panelId);
  if (tab) await closePanelTab(panelId, tab.id);
}

async function reloadActiveTab(): Promise<void> {
  const panelId = focusedPanel();
  const tab = cachedActiveTab(panelId);
  if (tab) await reloadTabContent({ panelId, tabId: tab.id, source: tab.source });
}

/** A dialog may belong to the tab behind it, and would go with all that was typed into it. */
const unlessInDialog = (action: () => unknown) => () =>
  document.activeElement?.closest('[role=dialog], [role=alertdialog]') ? undefined : action();

/** They act on the panel that has the focus. */
export const tabCommands: Command[] = [
  {
    name: 'closeTab',
    label: 'Close Tab',
    shortcut: 'CloseTab',
    // Ctrl+W is the shell's, to delete a word; Cmd+W means nothing to it.
    keyWorksIn: isMac ? ['editor', 'terminal'] : ['editor'],
    action: unlessInDialog(closeActiveTab),
  },
  {
    name: 'nextTab',
    label: 'Next Tab',
    shortcut: 'NextTab',
    keyWorksIn: ['editor', 'terminal'],
    action: unlessInDialog(() => showNeighbour(1)),
  },
  {
    name: 'previousTab',
    label: 'Previous Tab',
    shortcut: 'PrevTab',
    keyWorksIn: ['editor', 'terminal'],
    action: unlessInDialog(() => showNeighbour(-1)),
  },
  {
    name: 'moveTabRight',
    label: 'Move Tab Right',
    shortcut: 'MoveTabRight',
    keyWorksIn: ['editor', 'terminal'],
    action: () => moveActiveTab(1),
  },
  {
    name: 'moveTabLeft',
    label: 'Move Tab Left',
    shortcut: 'MoveTabLeft',
    keyWorksIn: ['editor', 'terminal'],
    action: () => moveActiveTab(-1),
  },
  { name: 'reloadTab', label: 'Reload Tab', shortcut: 'ReloadTab', action: reloadActiveTab },
];
