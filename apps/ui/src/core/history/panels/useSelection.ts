/*
 * Keeps the ids of the selected entries, where null means that selection mode is off and an empty
 * set that it is on with nothing chosen. Because ids are kept, a selection outlasts a reload that
 * brings new entry objects.
 */
import type { HistoryEntry } from '@pelmor/contract';
import { useCallback, useState } from 'react';

export type Selection = ReturnType<typeof useSelection>;

export function useSelection() {
  /** Null outside selection mode. */
  const [ids, setIds] = useState<ReadonlySet<string> | null>(null);
  const toggle = useCallback(
    (id: string) =>
      setIds((before) => {
        // A set made from null is empty, so toggling outside selection mode enters it with this
        // one id.
        const changed = new Set(before);
        // `delete` tells whether the id was there, which makes one call both the test and the
        // removal.
        if (!changed.delete(id)) changed.add(id);
        return changed;
      }),
    [],
  );
  return {
    isSelecting: ids !== null,
    has: ({ id }: HistoryEntry) => ids?.has(id) ?? false,
    toggle,
    /** Also enters selection mode. */
    select: (entries: HistoryEntry[]) => setIds(new Set(entries.map(({ id }) => id))),
    leave: () => setIds(null),
  };
}
