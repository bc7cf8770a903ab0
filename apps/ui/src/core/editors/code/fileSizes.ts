import { hasSlowLine } from '@pelmor/engine';

const LARGE_FILE_SIZE = 5 * 1024 * 1024;
const MEDIUM_FILE_SIZE = 512 * 1024;
const AUTO_HIGHLIGHT_MAX_SIZE = 10 * 1024 * 1024;

export type SizeClass = 'small' | 'medium' | 'large';

export function sizeClassOf(text: string): SizeClass {
  if (text.length > LARGE_FILE_SIZE || hasSlowLine(text)) return 'large';
  return text.length > MEDIUM_FILE_SIZE ? 'medium' : 'small';
}

/** Whether a file that came in pieces is coloured without being asked. */
export const isHighlightedAtOnce = (text: string): boolean =>
  text.length <= AUTO_HIGHLIGHT_MAX_SIZE && !hasSlowLine(text);
