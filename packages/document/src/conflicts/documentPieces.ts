import type { BlockNode } from '@pelmor/contract';
import { readBlock } from '../blocks/readBlock';
import { comparableContent } from '../markdown/haveSameContent';
import { parseMarkdown } from '../parseMarkdown';
import { scanDocument } from '../text/findPelmFences';
import { readFrontMatter } from '../text/frontMatter';
import { isBlankText } from '../text/isBlankText';
import { OWN_NAMES } from './mergeValues';

/** A block or a paragraph of a document, or its front matter. */
export interface Piece {
  /** The blank lines before it. */
  gap: string[];
  lines: string[];
  /** It stands at the start of its document. */
  isFirst: boolean;
  kind: 'frontMatter' | 'block' | 'prose';
  uid?: string | undefined;
  /** What a block is, as its text says. */
  type?: string | undefined;
}

export interface DividedDocument {
  pieces: Piece[];
  /** The blank lines at the end. */
  rest: string[];
}

const ownLine = (name: string) => new RegExp(`^(?: {2})?${name}: *["']?([^\\s"']+)`);
const uidLine = ownLine('uid');
const typeLine = ownLine('type');

function describe(lines: string[], kind: Piece['kind']): Pick<Piece, 'uid' | 'type'> {
  if (kind !== 'block') return {};
  const find = (pattern: RegExp) => lines.map((line) => pattern.exec(line)?.[1]).find(Boolean);
  return { uid: find(uidLine), type: find(typeLine) };
}

/**
 * Cuts a text into pieces that can change places; joined again, they are the same text. Only with Windows line ends, the
 * last line gets one too: something may come behind it.
 */
export function divideDocument(source: string): DividedDocument {
  const text = source.includes('\r\n') && !source.endsWith('\n') ? `${source}\r\n` : source;
  const { fences, cuts } = scanDocument(text);
  const bodyStart = readFrontMatter(text)?.end ?? 0;
  const starts = new Map<number, Piece['kind']>(cuts.map((cut) => [cut, 'prose']));
  starts.set(0, bodyStart > 0 ? 'frontMatter' : 'prose');
  if (bodyStart > 0) starts.set(bodyStart, 'prose');
  for (const { start, end } of fences) {
    starts.set(text.lastIndexOf('\n', start - 1) + 1, 'block');
    const next = text.indexOf('\n', end) + 1;
    if (next > 0 && !starts.has(next)) starts.set(next, 'prose');
  }
  const pieces: Piece[] = [];
  let gap: string[] = [];
  let at = 0;
  let open: Piece | undefined;
  for (const line of text.split('\n')) {
    const kind = starts.get(at);
    if (kind) open = undefined;
    at += line.length + 1;
    if (isBlankText(line)) gap.push(line);
    else if (open) {
      open.lines.push(...gap.splice(0), line);
    } else {
      open = { gap, lines: [line], isFirst: pieces.length === 0, kind: kind ?? 'prose' };
      pieces.push(open);
      gap = [];
    }
  }
  return { pieces: pieces.map((piece) => ({ ...piece, ...describe(piece.lines, piece.kind) })), rest: gap };
}

/** The blank lines between the given ones and a piece: it may have moved from the start of its document, or to there. */
export function gapBehind(before: readonly string[], { gap, lines, isFirst }: Piece): string[] {
  const isStart = before.length === 0;
  if (isStart && !isFirst) return [];
  const isTouching = isFirst && !isStart && gap.length === 0;
  return isTouching ? [lines[0]?.endsWith('\r') ? '\r' : ''] : gap;
}

export const textOf = ({ lines }: Piece): string => lines.join('\n').replaceAll('\r', '');

function withoutStamps(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutStamps);
  if (typeof value !== 'object' || value === null) return value;
  const kept = Object.entries(value).filter(
    ([name, item]) => !OWN_NAMES.has(name) && (item || name !== 'importedFrom'),
  );
  return Object.fromEntries(kept.map(([name, item]) => [name, withoutStamps(item)]));
}

/** What a piece says, without what a save adds by itself. */
export function meaningOf(piece: Piece, cache: Map<string, string>): string {
  const text = textOf(piece);
  const known = cache.get(text);
  if (known !== undefined) return known;
  let meaning = text;
  if (piece.kind === 'frontMatter') {
    meaning = text.replace(/^(?:version|generatedBy|note|generatedAt):.*\n/gm, '');
  } else {
    try {
      const nodes =
        piece.kind === 'block'
          ? [readBlock(piece.lines.slice(1, -1).join('\n'), false)]
          : (parseMarkdown(text).content ?? []);
      const comments = piece.kind === 'block' ? text.match(/^ *#.*/gm) : [];
      meaning = JSON.stringify([
        nodes.map((node) => withoutStamps(comparableContent(node as BlockNode))),
        comments ?? [],
      ]);
    } catch {
      // A block that can't be read says what its text says.
    }
  }
  cache.set(text, meaning);
  return meaning;
}
