import { type Change, diffWordsWithSpace } from 'diff';

const TIME_LIMIT_MS = 100;

/** Its runs add up to both texts. Long texts with little in common count as replaced whole. */
export const diffWords = (before: string, after: string): Omit<Change, 'count'>[] =>
  diffWordsWithSpace(before, after, { timeout: TIME_LIMIT_MS }) ?? [
    { value: before, removed: true, added: false },
    { value: after, removed: false, added: true },
  ];
