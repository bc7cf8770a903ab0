export const FIND_MARKS_WANTED = 'pelmor:find-marks-wanted';

/** A code editor or a preview that is made during a search has the editors around it hand down their matches. */
export function askForFindMarks(element: Element): void {
  queueMicrotask(() => element.dispatchEvent(new Event(FIND_MARKS_WANTED, { bubbles: true })));
}
