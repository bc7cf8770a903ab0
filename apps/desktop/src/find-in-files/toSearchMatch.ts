/*
 * Turns a search hit into the record that a result list shows. `toSearchMatch` cuts out the whole
 * lines that the match touches and counts its line and column; `buildMatchPreview` then shortens a
 * long single line around the match.
 */
import type { SearchMatch } from '@pelmor/contract';
import type { Found } from './searchPattern';

const PREVIEW_MAX_LENGTH = 160;

export function buildMatchPreview(
  lineText: string,
  matchIndex: number,
  matchLength: number,
  max = PREVIEW_MAX_LENGTH,
) {
  const shown = (text: string) => text.replace(/[\r\t]/g, ' ');
  if (lineText.includes('\n') || lineText.length <= max)
    return { preview: shown(lineText), colInPreview: matchIndex };
  // Centres the match: with max 160, index 200 and length 10, 75 characters stay on its left, so
  // the cut is 125 to 285 and `colInPreview` is 76, the ellipsis included.
  const start = Math.max(0, matchIndex - Math.max(0, Math.floor((max - matchLength) / 2)));
  const end = start + max;
  const before = start > 0 ? '…' : '';
  return {
    preview: before + shown(lineText.slice(start, end)) + (end < lineText.length ? '…' : ''),
    colInPreview: matchIndex - start + before.length,
  };
}

const countLineFeeds = (text: string): number => text.split('\n').length - 1;

/** A match that begins on a later one of its `lines` gets that line, and its column there. */
export function toSearchMatch(path: string, { line, lines, index, length }: Found): SearchMatch {
  const start = index === 0 ? 0 : lines.lastIndexOf('\n', index - 1) + 1;
  const end = lines.indexOf('\n', index + Math.max(0, length - 1));
  const text = lines.slice(start, end < 0 ? undefined : end).replace(/\r$/, '');
  return {
    path,
    line: line + countLineFeeds(lines.slice(0, start)),
    col: index - start + 1,
    ...buildMatchPreview(text, index - start, length),
    matchLength: length,
  };
}
