import type { Stretch } from '@pelmor/document';
import type { DiffMode } from '../elements/FileViewToggle';

/** Each line keeps its line feed, so that a missing last one is a change. */
export const splitLines = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+/g) ?? [];

/** The indexes of the lines that a row shows. */
export interface DiffRow {
  base?: number;
  compare?: number;
  isChanged: boolean;
}

/** Rows are made when they are asked for: a text may have a million. */
export function diffRows(
  stretches: Stretch[],
  mode: DiffMode,
): { count: number; at: (row: number) => DiffRow } {
  let count = 0;
  const placed = stretches.map((stretch) => {
    const { isChanged, baseCount, compareCount } = stretch;
    // In one column, the added lines stand below the removed ones.
    const addedFrom = isChanged && mode === 'unified' ? baseCount : 0;
    const firstRow = count;
    count += Math.max(baseCount, addedFrom + compareCount);
    return { ...stretch, firstRow, addedFrom };
  });
  const at = (row: number): DiffRow => {
    const stretch = placed.findLast(({ firstRow }) => firstRow <= row);
    if (!stretch) return { isChanged: false };
    const step = row - stretch.firstRow;
    const added = step - stretch.addedFrom;
    return {
      isChanged: stretch.isChanged,
      ...(step < stretch.baseCount && { base: stretch.base + step }),
      ...(added >= 0 && added < stretch.compareCount && { compare: stretch.compare + added }),
    };
  };
  return { count, at };
}
