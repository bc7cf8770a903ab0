import { basename } from 'node:path';
import type { PathMapping } from '@pelmor/contract';
import { writesSettled } from '@pelmor/engine/node';
import { layoutsOf, panelsOf } from '../windows/layout';
import { windowManager } from '../windows/windowManager';
import { pathAfterMove } from './moveFiles';

const REMEMBERED_MS = 10_000;
let recentMoves: PathMapping[] = [];

function rememberMove(move: PathMapping): void {
  recentMoves = [...recentMoves, move];
  const forget = () => {
    recentMoves = recentMoves.filter((recent) => recent !== move);
  };
  setTimeout(forget, REMEMBERED_MS).unref();
}

/** The moves under way. A save waits for their end: written meanwhile, the old file would be there again. */
export let moving: Promise<unknown> | null = null;

/** Moves a file or folder when everything that is being written has its place. */
export async function moveBetweenWrites(mapping: PathMapping, move: () => Promise<void>): Promise<void> {
  const before = moving;
  const moved = (async () => {
    await before;
    await writesSettled();
    await move();
    rememberMove(mapping);
  })();
  const ended = moved.catch(() => {});
  moving = ended;
  await moved.finally(() => {
    if (moving === ended) moving = null;
  });
}

/** Where a file is that was moved a moment ago: a save that began before still names its old place. */
export function placeAfterMoves(path: string): string {
  return recentMoves.reduce((place, mapping) => pathAfterMove(place, [mapping]) ?? place, path);
}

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
