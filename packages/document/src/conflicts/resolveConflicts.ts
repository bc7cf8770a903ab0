import { isBlankText } from '../text/isBlankText';
import {
  type ConflictHunk,
  type ConflictSegment,
  linesOfHunk,
  parseConflictMarkers,
} from './parseConflictMarkers';

export type ConflictChoice = 'current' | 'incoming' | 'both';

export interface RebuildOptions {
  /** Whether keeping both sides parts them by a blank line, so that two paragraphs don't become one. */
  separateBoth?: boolean;
}

/** The lines that replace a hunk; without a choice it keeps its markers. */
export function resolveConflictHunk(
  hunk: ConflictHunk,
  choice: ConflictChoice | undefined,
  { separateBoth = true }: RebuildOptions = {},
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

export const rebuildConflictText = (
  segments: ConflictSegment[],
  choiceOf: (index: number) => ConflictChoice | undefined,
  options?: RebuildOptions,
): string =>
  segments
    .map((segment) =>
      segment.kind === 'text'
        ? segment.lines
        : resolveConflictHunk(segment.hunk, choiceOf(segment.hunk.index), options),
    )
    .filter((lines) => lines.length > 0)
    .map((lines) => lines.join('\n'))
    .join('\n');

export const applyChoicesByIndex = (
  text: string,
  choices: ReadonlyMap<number, ConflictChoice>,
  options?: RebuildOptions,
): string => rebuildConflictText(parseConflictMarkers(text), (index) => choices.get(index), options);

export const applyChoiceToAll = (text: string, choice: ConflictChoice, options?: RebuildOptions): string =>
  rebuildConflictText(parseConflictMarkers(text), () => choice, options);

/** The text in which some hunks take a choice and all others their current side. */
export const textWithChoice = (
  segments: ConflictSegment[],
  indices: number[],
  choice: ConflictChoice,
): string => rebuildConflictText(segments, (index) => (indices.includes(index) ? choice : 'current'));
