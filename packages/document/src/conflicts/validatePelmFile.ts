import type { PelmBlock } from '@pelmor/contract';
import { parsePelmBlockYaml } from '../blocks/parsePelmBlocks';
import { findPelmFences } from '../text/findPelmFences';
import { findConflicts } from './findConflicts';

/** A key, a value and a description. */
const MOST_COLUMNS = 3;

/** Two rows that a merge has made one read as well as any, but the request would go out without the second. */
function hasWovenRow({ type, content }: PelmBlock): boolean {
  if (!Array.isArray(content)) return false;
  if (type !== 'table') return content.some(hasWovenRow);
  const counts = content.map((row) => row.content?.length ?? 0);
  const columns = counts.length > 1 ? Math.min(...counts) : 0;
  return Math.max(...counts) > Math.max(columns, MOST_COLUMNS);
}

const isSound = (body: string): boolean => {
  const block = parsePelmBlockYaml(body);
  return block !== null && !(block.type.endsWith('-table') && hasWovenRow(block));
};

const CLOSING_FENCE = /^\s*(?:`{3,}|~{3,})\s*$/;

/**
 * Whether a merge's result may be saved. It is stricter than the readers, which let a lost closing fence pass. Hand
 * in the same `cache` for many variants of one text.
 */
export function validatePelmFile(
  text: string,
  cache = new Map<string, boolean>(),
): { valid: boolean; invalidBlocks: number } {
  const broken = findPelmFences(text).filter(({ body, end, isConflict }) => {
    if (isConflict) return false;
    const isReadable = cache.get(body) ?? isSound(body);
    cache.set(body, isReadable);
    return !isReadable || !CLOSING_FENCE.test(text.slice(text.lastIndexOf('\n', end - 1) + 1, end));
  });
  return { valid: broken.length === 0 && findConflicts(text).length === 0, invalidBlocks: broken.length };
}
