/*
 * Names the files that are kept for each window below the user data folder, and lists, reads,
 * writes or removes them. The window's id is part of the file name, so a folder listing is enough
 * to know which windows were saved. `createFolders` has to run before the listings, as reading a
 * folder that doesn't exist throws. Bounds are read and written synchronously, and a failure there
 * doesn't reach the caller.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { removeAbandoned } from '@pelmor/engine/node';
import type { Bounds } from '@pelmor/shell';
import { shell } from '../shell';
import { removeJson } from '../storage/jsonFile';
import { autosaveFolder } from './autosave';

export interface WindowBounds extends Bounds {
  isMaximized?: true;
  isFullScreen?: true;
}

/**
 * Anchored at both ends, so the bounds files in the same folder and names with a further ending
 * don't count as states.
 */
const STATE_NAME = /^pelmor-state-([a-f0-9-]+)\.json$/;
const ACTIVE_STATE_NAME = /^active-state-([a-f0-9-]+)\.json$/;

const stateFolder = () => join(shell.app.paths.userData, 'window-states');
const activeStateFolder = () => join(shell.app.paths.userData, 'active-states');

/** The files that outlive a window: its state, its bounds and its list of open documents. */
export const windowFiles = {
  state: (id: string) => join(stateFolder(), `pelmor-state-${id}.json`),
  activeState: (id: string) => join(activeStateFolder(), `active-state-${id}.json`),
  bounds: (id: string) => join(stateFolder(), `window-bounds-${id}.json`),

  createFolders(): void {
    for (const folder of [stateFolder(), activeStateFolder()]) mkdirSync(folder, { recursive: true });
  },

  /** Ids with a state file, the one written last first. */
  savedIds(): string[] {
    return idsIn(stateFolder(), STATE_NAME)
      .map((id) => ({ id, written: statSync(this.state(id)).mtimeMs }))
      .sort((a, b) => b.written - a.written)
      .map(({ id }) => id);
  },

  removeOrphans(): void {
    const saved = new Set(idsIn(stateFolder(), STATE_NAME));
    for (const id of idsIn(activeStateFolder(), ACTIVE_STATE_NAME)) {
      if (!saved.has(id)) void removeJson(this.activeState(id));
    }
    const { userData } = shell.app.paths;
    for (const folder of [userData, stateFolder(), activeStateFolder(), autosaveFolder()]) {
      void removeAbandoned(folder);
    }
  },

  async forget(id: string): Promise<void> {
    await Promise.all([removeJson(this.state(id)), removeJson(this.activeState(id))]);
  },

  readBounds(id: string): WindowBounds | null {
    try {
      const bounds = JSON.parse(readFileSync(this.bounds(id), 'utf8'));
      // A file that holds just `null` throws here and ends in the catch, so it gives null as a
      // missing file does.
      const isComplete = ['x', 'y', 'width', 'height'].every((key) => typeof bounds[key] === 'number');
      return isComplete ? bounds : null;
    } catch {
      return null;
    }
  },

  /** At once: the process may end right after a window has closed. */
  writeBounds(id: string, bounds: WindowBounds): void {
    try {
      const path = this.bounds(id);
      // The rename swaps the whole file in: a process that ends during the write leaves the
      // earlier bounds readable.
      writeFileSync(`${path}.new`, JSON.stringify(bounds));
      renameSync(`${path}.new`, path);
    } catch {
      // The window then opens at its earlier place.
    }
  },
};

/**
 * A name that doesn't match gives an empty list, which flatMap drops.
 */
const idsIn = (folder: string, name: RegExp): string[] =>
  readdirSync(folder).flatMap((file) => name.exec(file)?.[1] ?? []);
