import type { ChangeSet } from '@codemirror/state';

/**
 * Where the last of these changes ends, when an undo or redo has made them. They were found by comparing texts, which
 * takes a line typed below another one for a line above the next. `cursor` is the place in the text `before`.
 */
export function cursorAfterUndo(changes: ChangeSet, before: string, after: string, cursor: number): number {
  let place = 0;
  changes.iterChanges((fromBefore, toBefore, from, to) => {
    place = to;
    const isDeleted = from === to;
    // A line break typed at the start of a line left the cursor behind it.
    const isInNextLine = cursor >= toBefore && !before.slice(toBefore, cursor).includes('\n');
    if (isDeleted ? isInNextLine : fromBefore < toBefore) return;
    const changed = isDeleted ? before.slice(fromBefore, toBefore) : after.slice(from, to);
    for (let back = 1; back <= from && changed.at(-back) === after[from - back]; back++) {
      if (after[from - back] !== '\n') continue;
      place = to - back;
      return;
    }
  });
  return place;
}
