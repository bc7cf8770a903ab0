import { parsePelmBlockYaml } from '../blocks/parsePelmBlocks';
import { findPelmFences } from '../text/findPelmFences';
import { findConflicts } from './findConflicts';

export interface PelmValidity {
  valid: boolean;
  invalidBlocks: number;
  hasMarkers: boolean;
}

const CLOSING_FENCE = /^\s*(?:`{3,}|~{3,})\s*$/;

/**
 * Whether a merge's result may be saved. It is stricter than the readers, which let a lost closing fence pass. Hand
 * in the same `cache` for many variants of one text.
 */
export function validatePelmFile(text: string, cache = new Map<string, boolean>()): PelmValidity {
  const broken = findPelmFences(text).filter(({ body, end, isConflict }) => {
    if (isConflict) return false;
    const isReadable = cache.get(body) ?? parsePelmBlockYaml(body) !== null;
    cache.set(body, isReadable);
    return !isReadable || !CLOSING_FENCE.test(text.slice(text.lastIndexOf('\n', end - 1) + 1, end));
  });
  const hasMarkers = findConflicts(text).length > 0;
  return { valid: broken.length === 0 && !hasMarkers, invalidBlocks: broken.length, hasMarkers };
}
