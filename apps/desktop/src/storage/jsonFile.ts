import { rename, rm } from 'node:fs/promises';
import { basename } from 'node:path';
import { queueForFile, readFileBytes, writeFileAtomic } from '@pelmor/engine/node';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';

/** Files that could neither be read nor set aside: what they hold is never written over. */
const untouchable = new Set<string>();

const isMissing = (failure: unknown) => (failure as NodeJS.ErrnoException)?.code === 'ENOENT';

/** The parsed file, or undefined when there is none. A file that can't be used is renamed, never replaced. */
export async function readJsonOrSetAside(path: string): Promise<unknown> {
  try {
    const value = JSON.parse(String(await readFileBytes(path)));
    untouchable.delete(path);
    return value;
  } catch (failure) {
    if (!isMissing(failure)) await setAside(path, messageOf(failure));
    return undefined;
  }
}

export async function setAside(path: string, reason: string): Promise<void> {
  const aside = `${path}.broken-${Date.now()}`;
  try {
    await rename(path, aside);
    appLogger.warn('filesystem', `${basename(path)} can't be used and was set aside`, { aside, reason });
    windowEventBroadcaster.warn({
      title: `${basename(path)} could not be read`,
      description: `What it held starts afresh. The file is kept as ${aside}. ${reason}`,
      duration: 30_000,
    });
  } catch (failure) {
    if (isMissing(failure)) return;
    untouchable.add(path);
    appLogger.error('filesystem', `${basename(path)} can't be used nor set aside`, { path, reason }, failure);
  }
}

async function replaceJson(path: string, text: string): Promise<void> {
  if (untouchable.has(path)) {
    throw new Error(`${path} could not be read, so it isn't written over. Check its permissions.`);
  }
  await writeFileAtomic(path, text);
}

export function writeJson(path: string, value: unknown, indentation?: number): Promise<void> {
  // Taken as it is now: the caller may go on changing it.
  const text = JSON.stringify(value, null, indentation);
  return queueForFile(path, () => replaceJson(path, text));
}

/** Reads a file, changes it and writes it back, with no other change in between. Undefined leaves it alone. */
export const changeJson = <Value>(
  path: string,
  change: (stored: unknown) => Value | undefined,
  indentation?: number,
): Promise<Value | undefined> =>
  queueForFile(path, async () => {
    const changed = change(await readJsonOrSetAside(path));
    if (changed !== undefined) await replaceJson(path, JSON.stringify(changed, null, indentation));
    return changed;
  });

export const removeJson = (path: string): Promise<void> =>
  queueForFile(path, () => rm(path, { force: true })).catch((failure) => {
    appLogger.warn('filesystem', 'A file could not be removed', { path, reason: messageOf(failure) });
  });
