/*
 * Registers find in files: two commands with their shortcuts, and the view for the sidebar. Both
 * commands run through showSearch, which differs just in how the panel store is opened.
 */
import { preloadable } from '@pelmor/sdk/ui';
import type { Command } from '../commands/command';
import { closeOverlay } from '../elements/lateOverlay';
import type { Feature } from '../feature/Feature';
import { useSearchPanelStore } from '../find-bar/useSearchPanelStore';
import { showLeftView } from '../panels/showLeftView';

async function showSearch(open: () => void): Promise<void> {
  // An open palette would keep the keyboard.
  closeOverlay();
  // The store is set before the sidebar is shown, so that it comes up with the search and not with
  // the file explorer.
  open();
  await showLeftView('fileExplorer');
}

/**
 * The view is loaded on demand. The import is reshaped because its component is a named export,
 * and a default one is expected.
 */
const View = preloadable<object>(() =>
  import('./SearchView').then(({ SearchView }) => ({ default: SearchView })),
);

const commands: Command[] = [
  {
    name: 'findInFiles',
    label: 'Find in Files',
    shortcut: 'FindInFiles',
    keyWorksIn: ['editor', 'terminal'],
    action: () => showSearch(() => useSearchPanelStore.getState().setIsSearching(true)),
  },
  {
    name: 'replaceInFiles',
    label: 'Replace in Files',
    shortcut: 'ReplaceInFiles',
    keyWorksIn: ['editor', 'terminal'],
    action: () => showSearch(() => useSearchPanelStore.getState().openWithReplace()),
  },
];

export const findInFilesFeature = {
  commands,
  items: [{ slot: 'searchView', View }],
  // Letters typed right after the key must land in its field.
  whenIdle: View.preload,
} satisfies Feature;
