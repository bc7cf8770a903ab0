import { diffLines } from 'diff';

interface TextChange {
  from: number;
  to: number;
  insert: string;
}

/** Texts that differ in more lines than this are replaced from their first difference to the last. */
const MOST_CHANGED_LINES = 2000;

/** What turns one text into another, line by line: a cursor, a fold or a scroll place elsewhere stays. */
export function changesBetween(before: string, after: string): TextChange[] {
  const parts = diffLines(before, after, { maxEditLength: MOST_CHANGED_LINES });
  if (!parts) return [replaceMiddle(before, after)];
  let position = 0;
  return parts.flatMap(({ added, removed, value }, index) => {
    const from = position;
    if (!added) position += value.length;
    const next = parts[index + 1];
    if (removed) return replaceMiddle(value, next?.added ? next.value : '', from);
    return added && !parts[index - 1]?.removed ? { from, to: from, insert: value } : [];
  });
}

/** A cursor in a line that has changed stays there, too. */
export function replaceMiddle(before: string, after: string, position = 0): TextChange {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end += 1;
  return {
    from: position + start,
    to: position + before.length - end,
    insert: after.slice(start, after.length - end),
  };
}
