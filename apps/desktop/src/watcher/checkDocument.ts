/*
 * Checks the blocks of a .pelm file on disk and, after a change from outside, reports those that
 * don't parse in the log and as a toast. A failed read reaches the caller of checkPelmFileBlocks,
 * while validateExternalDocChange catches it and only logs it.
 */
import { basename } from 'node:path';
import { type BlockCheck, checkPelmBlocks } from '@pelmor/document';
import { readFileBytes } from '@pelmor/engine/node';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';

export async function checkPelmFileBlocks(path: string): Promise<BlockCheck> {
  return checkPelmBlocks((await readFileBytes(path)).toString('utf8'));
}

/** Another program may have left blocks that no longer parse: better reported now than at the next request. */
export async function validateExternalDocChange(path: string): Promise<void> {
  try {
    const { valid, totalFences, parsedBlocks } = await checkPelmFileBlocks(path);
    if (valid) return;
    // With 5 fences of which 3 parsed, the toast says "2 of 5 block(s)".
    const failed = totalFences - parsedBlocks;
    appLogger.warn('system', 'FileWatcher: external .pelm change failed validation', {
      path,
      totalFences,
      parsedBlocks,
    });
    windowEventBroadcaster.emitEvent('toast:warning', {
      title: 'This .pelm file has parse issues',
      description: `${basename(path)} — ${failed} of ${totalFences} block(s) failed to parse after an external change`,
    });
  } catch (failure) {
    appLogger.warn('system', `FileWatcher: validation error — ${messageOf(failure)}`);
  }
}
