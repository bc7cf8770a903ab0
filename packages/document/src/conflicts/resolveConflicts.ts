import { isBlankText } from '../text/isBlankText';
import { type ConflictHunk, linesOfHunk, parseConflictMarkers } from './parseConflictMarkers';

export type ConflictChoice = 'current' | 'incoming' | 'both';

/**
 * The lines that replace a hunk; without a choice it keeps its markers. With `separateBoth`, a blank line parts its sides, so
 * that two paragraphs don't become one.
 */
export function resolveConflictHunk(
  hunk: ConflictHunk,
  choice: ConflictChoice | undefined,
  separateBoth = true,
): string[] {
  if (!choice) return linesOfHunk(hunk);
  if (choice !== 'both') return hunk[choice];
  const last = hunk.current.at(-1);
  const [first, ...rest] = hunk.incoming;
  if (last === undefined || first === undefined) return [...hunk.current, ...hunk.incoming];
  const isParted = separateBoth && !isBlankText(last) && !isBlankText(first);
  const gap = isParted ? [last.endsWith('\r') ? '\r' : ''] : [];
  // In a conflict on the first line, each side brings the file's byte-order mark.
  return [...hunk.current, ...gap, first.replace(/^\uFEFF/, ''), ...rest];
}

/** The text with its hunks resolved; those without a choice keep their markers. */
export const resolveConflicts = (
  text: string,
  choiceOf: (index: number) => ConflictChoice | undefined,
  separateBoth?: boolean,
): string =>
  parseConflictMarkers(text)
    .map((segment) =>
      segment.kind === 'text'
        ? segment.lines
        : resolveConflictHunk(segment.hunk, choiceOf(segment.hunk.index), separateBoth),
    )
    .filter((lines) => lines.length > 0)
    .map((lines) => lines.join('\n'))
    .join('\n');

export const applyChoicesByIndex = (
  text: string,
  choices: ReadonlyMap<number, ConflictChoice>,
  separateBoth?: boolean,
): string => resolveConflicts(text, (index) => choices.get(index), separateBoth);

export const applyChoiceToAll = (text: string, choice: ConflictChoice): string =>
  resolveConflicts(text, () => choice);
