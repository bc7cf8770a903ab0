import { markerOf } from '../conflicts/parseConflictMarkers';
import { readYaml } from '../yaml/readYaml';

interface FrontMatter {
  /** The lines between the two delimiters. */
  lines: string[];
  /** Where the text after the closing delimiter's line begins. */
  end: number;
}

const keyLine = /^[^\s#-][^:]*:(?:\s|$)/;

/** A text may also begin with a rule ("---") and prose, so what stands between the delimiters must be a mapping. */
function isMapping(written: readonly string[]): boolean {
  const isInConflict = written.some((line) => line.startsWith('<<<<<<<'));
  const lines = isInConflict ? written.filter((line) => !markerOf(line)) : written;
  const top = lines.filter((line) => /^\S/.test(line) && !/^(?:#|- )/.test(line));
  if (top.length > 0 && top.every((line) => keyLine.test(line))) return true;
  if (lines.every((line) => line.trim() === '')) return true;
  if (top.length === 0 || !top.some((line) => keyLine.test(line))) return false;
  try {
    readYaml(lines.join('\n'));
    return true;
  } catch {
    return false;
  }
}

export function readFrontMatter(text: string): FrontMatter | undefined {
  const start = text.startsWith('\uFEFF') ? 1 : 0;
  const opening = /^---[ \t]*\r?\n/.exec(text.slice(start, start + 100));
  if (!opening) return undefined;
  const from = start + opening[0].length;
  const closing = /(?<![^\n])---[ \t]*\r?(?:\n|(?![\s\S]))/;
  const found = closing.exec(text.slice(from));
  if (!found) return undefined;
  const lines = text.slice(from, from + found.index).split(/\r?\n/);
  lines.pop();
  return isMapping(lines) ? { lines, end: from + found.index + found[0].length } : undefined;
}

/** Where the body of a document begins: after the front matter and the blank lines that follow it. */
export function findBodyStart(text: string): number {
  const start = readFrontMatter(text)?.end ?? (text.startsWith('\uFEFF') ? 1 : 0);
  // An expression that repeats the line would exceed the stack at millions of them.
  const first = /[^ \t\r\n]|\r(?!\n)/.exec(text.slice(start));
  const end = first ? start + first.index : text.length;
  return Math.max(start, text.lastIndexOf('\n', end - 1) + 1);
}
