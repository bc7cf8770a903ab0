import type { BlockNode } from '@pelmor/contract';
import { hasUid, typesWithTopLevelUid } from '../schema/coreSchema';
import { isQuiet, savedNames } from './meaningOf';

/** Whether a block is prose, which a save writes as a block or as markdown. */
export const isProse = (type: string): boolean => typesWithTopLevelUid.has(type) || !hasUid(type);

function valuesOf({ type, text, attrs, content }: BlockNode): unknown[] {
  // Half of all requests have the same.
  if (type === 'method') return [];
  const own = Object.entries(attrs ?? {}).filter(
    ([name, value]) => !savedNames.includes(name) && !isQuiet(name, value),
  );
  return [...own.map(([, value]) => value), text, ...(content ?? []).flatMap(valuesOf)];
}

/**
 * What two versions of a block can have in common: the words of prose, the whole values of other blocks. Shorter parts would
 * make every two requests to one server alike.
 */
export function partsOf(block: BlockNode): string[] {
  const values = valuesOf(block).filter((value) => typeof value === 'string');
  return values.flatMap((value) => value.split(isProse(block.type) ? /\s+/ : /,?\n\s*|(?<="): /));
}

const lengthOf = (parts: readonly string[]): number => parts.reduce((sum, { length }) => sum + length, 0);

/** The share of their text that two lists of parts have in common, from 0 to 1. */
export function alike(ones: readonly string[], others: readonly string[]): number {
  const left = new Map<string, number>();
  for (const part of others) left.set(part, (left.get(part) ?? 0) + 1);
  const common = ones.filter((part) => {
    const count = left.get(part) ?? 0;
    left.set(part, count - 1);
    return count > 0;
  });
  const length = lengthOf(ones) + lengthOf(others);
  return length === 0 ? 1 : (2 * lengthOf(common)) / length;
}
