import type { PelmBlock } from '@pelmor/contract';
import { findPelmFences } from '../text/findPelmFences';
import { readBlock } from './readBlock';

/** Reads the text between a block's fences; null when it holds no readable block. */
export function parsePelmBlockYaml(body: string): PelmBlock | null {
  try {
    return readBlock(body, true);
  } catch {
    return null;
  }
}

/** Lists the `pelm` blocks of a document in their order, without an editor schema; unreadable ones are skipped. */
export function parsePelmBlocks(text: string): PelmBlock[] {
  return findPelmFences(text).flatMap((fence) => parsePelmBlockYaml(fence.body) ?? []);
}

export interface BlockCheck {
  valid: boolean;
  totalFences: number;
  parsedBlocks: number;
}

/** Counts the blocks of a document and those that can be read. A merge conflict is no broken block. */
export function checkPelmBlocks(text: string): BlockCheck {
  const fences = findPelmFences(text).filter(({ isConflict }) => !isConflict);
  const totalFences = fences.length;
  const parsedBlocks = fences.filter((fence) => parsePelmBlockYaml(fence.body)).length;
  return { valid: totalFences === parsedBlocks, totalFences, parsedBlocks };
}
