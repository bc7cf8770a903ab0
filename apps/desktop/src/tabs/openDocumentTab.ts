import type { PanelTab } from '@pelmor/contract';
import type { ShellWindow } from '@pelmor/shell';
import { activateTabInLayout, addTabToPanel, currentLayout, findTabInPanel } from '../windows/layout';
import { windowManager } from '../windows/windowManager';

/** Shows a document in a window's main panel: the tab that it already has, or the new one. */
export async function openDocumentTab(window: ShellWindow, tab: PanelTab): Promise<void> {
  const id = windowManager.idOf(window);
  const layout = currentLayout(windowManager.getWindowState(id));
  if (!layout) return;
  const existing = findTabInPanel(layout, 'main', tab);
  // Opened for good, a preview stays.
  if (existing) delete existing.pending;
  else addTabToPanel(layout, 'main', tab);
  activateTabInLayout(layout, 'main', (existing ?? tab).id);
  await windowManager.saveWindowState(id);
  window.page.send('file:newTab', { tab: existing ?? tab });
}
