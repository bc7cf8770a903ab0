import { join, relative } from 'node:path';
import type { PathMapping } from '@pelmor/contract';
import { pathInside, writesSettled } from '@pelmor/engine/node';

/** Where a path lies after a move; null when it wasn't part of it. */
export function pathAfterMove(path: string, mappings: PathMapping[]): string | null {
  for (const { oldPath, newPath } of mappings) {
    if (path === oldPath) return newPath;
    if (pathInside(oldPath, path)) return join(newPath, relative(oldPath, path));
  }
  return null;
}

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
