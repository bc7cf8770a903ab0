import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { parsePelmBlocks } from '@pelmor/document';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';

export interface BlockCheck {
  valid: boolean;
  totalFences: number;
  parsedBlocks: number;
}

export async function checkPelmFileBlocks(path: string): Promise<BlockCheck> {
  const text = await readFile(path, 'utf8');
  const totalFences = text.match(/^```pelm\r?$/gm)?.length ?? 0;
  const parsedBlocks = parsePelmBlocks(text).length;
  return { valid: totalFences === parsedBlocks, totalFences, parsedBlocks };
}

/** Another program may have left blocks that no longer parse: better told now than at the next request. */
export async function validateExternalDocChange(path: string): Promise<void> {
  try {
    const { valid, totalFences, parsedBlocks } = await checkPelmFileBlocks(path);
    if (valid) return;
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
