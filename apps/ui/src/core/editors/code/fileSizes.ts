const LARGE_FILE_SIZE = 5 * 1024 * 1024;
const MEDIUM_FILE_SIZE = 512 * 1024;
const AUTO_HIGHLIGHT_MAX_SIZE = 10 * 1024 * 1024;
const LONG_LINE_LENGTH = 20_000;

export type SizeClass = 'small' | 'medium' | 'large';

export function hasLongLine(text: string): boolean {
  for (let start = 0; ; ) {
    const end = text.indexOf('\n', start);
    if ((end < 0 ? text.length : end) - start > LONG_LINE_LENGTH) return true;
    if (end < 0) return false;
    start = end + 1;
  }
}

export function sizeClassOf(text: string): SizeClass {
  if (text.length > LARGE_FILE_SIZE || hasLongLine(text)) return 'large';
  return text.length > MEDIUM_FILE_SIZE ? 'medium' : 'small';
}

/** Whether a file that came in pieces is coloured without being asked. */
export const isHighlightedAtOnce = (text: string): boolean =>
  text.length <= AUTO_HIGHLIGHT_MAX_SIZE && !hasLongLine(text);
