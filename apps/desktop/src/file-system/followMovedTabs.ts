import { basename } from 'node:path';
import type { PathMapping } from '@pelmor/contract';
import { pathAfterMove } from '../disk/moveBetweenWrites';
import { layoutsOf, panelsOf } from '../windows/layout';
import { windowManager } from '../windows/windowManager';

/** Every open tab of a moved file, or of one below a moved folder, goes on with the file's new place. */
export async function followMovedTabs(mappings: PathMapping[]): Promise<void> {
  if (mappings.length === 0) return;
  for (const { id, state } of windowManager.getAllWindows()) {
    if (!state) continue;
    const tabs = layoutsOf(state)
      .flatMap(panelsOf)
      .flatMap((panel) => panel.tabs);
    let hasChanged = false;
    for (const tab of tabs) {
      const moved = tab.source && pathAfterMove(tab.source, mappings);
      if (!moved) continue;
      if (tab.title === basename(tab.source ?? '')) tab.title = basename(moved);
      tab.source = moved;
      hasChanged = true;
    }
    if (hasChanged) await windowManager.saveWindowState(id);
  }
}
