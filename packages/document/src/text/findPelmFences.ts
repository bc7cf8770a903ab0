import { htmlBlockNames } from 'micromark-util-html-tag-name';
import { type Conflict, findConflicts } from '../conflicts/findConflicts';
import { findBodyStart } from './frontMatter';
import { isBlankText } from './isBlankText';

/** Where one `pelm` block stands in a text. */
export interface PelmFence {
  /** The first character of the opening fence. */
  start: number;
  /** The text between the fences, without its last line break. */
  body: string;
  /** Just after the closing fence's backticks. */
  end: number;
  /** Here git left a conflict. `body` is all of it, with the blocks that it tears and their fences. */
  isConflict?: true;
}

// What can open a region of prose in which a fence is only text, behind the marks of lists and quotes.
const opener =
  /^((?:[ \t>]|[-*+](?=[ \t])|\d{1,9}[.)](?=[ \t]))*)(?:(`{3,}(?=[^`]*$)|~{3,})(.*)|<(!--|(?:pre|script|style|textarea)(?=[\s>]|$)))/is;
const listItem = /^[ \t]*(?:[-*+]|\d{1,9}[.)])(?:[ \t]|$)/;

/** Whether a line begins a point of a list that stands in no other. */
export const isPoint = (line: string): boolean => /^\S/.test(line) && listItem.test(line);

const freshStart = /^(?:#{1,6} |\p{L})/u;

interface Line {
  text: string;
  end: number;
}

function lineAt(text: string, start: number): Line {
  const found = text.indexOf('\n', start);
  const end = found < 0 ? text.length : found;
  return { text: text.slice(start, text[end - 1] === '\r' && end > start ? end - 1 : end), end };
}

/**
 * A block's YAML has no line that begins with a backtick, so the first such line ends the block. When it is not
 * a closing fence, that fence is missing and the block ends before the line.
 */
function readStandardFence(text: string, start: number, bodyStart: number): PelmFence {
  const found = text.startsWith('```', bodyStart) ? bodyStart - 1 : text.indexOf('\n```', bodyStart);
  const bodyEnd = found < 0 ? text.length : found;
  const body = text.slice(bodyStart, Math.max(bodyStart, bodyEnd)).replace(/\r$/, '');
  if (found < 0) return { start, body: body.replace(/\r?\n$/, ''), end: text.length };
  const closing = /^`{3,}(?=[ \t]*$)/.exec(lineAt(text, found + 1).text);
  return { start, body, end: closing ? found + 1 + closing[0].length : found };
}

/**
 * Reads the conflict that begins at a place, or tears the block that begins there, up to the end of the torn block. The
 * conflicts in it are taken off the end of the list.
 */
function readConflict(text: string, start: number, isInBlock: boolean, conflicts: Conflict[]): PelmFence {
  let end = start;
  let isOpen = isInBlock;
  do {
    const conflict = conflicts.pop();
    end = conflict?.end ?? text.length;
    isOpen = Boolean(conflict?.changesBlock.some((changes) => changes !== isOpen));
    if (!isOpen) continue;
    const fence = text.indexOf('\n```', end) + 1;
    const closing = fence > 0 ? lineAt(text, fence).text : '';
    // A block that is still open goes on to a line of nothing but backticks.
    isOpen = /^`+[ \t]*$/.test(closing);
    if (isOpen) end = fence + closing.length;
  } while ((conflicts.at(-1)?.start ?? end) < end);
  return { start, body: text.slice(start, end), end, isConflict: true };
}

interface Region {
  end: number;
  body: string;
  isClosed: boolean;
}

/** The lines up to the closing fence; a fence in a list or quote also ends where that ends. */
function readRegion(text: string, from: number, fence: string, isNested: boolean): Region {
  const closing = new RegExp(`^${isNested ? '[ \\t>]*' : ' {0,3}'}${fence[0]}{${fence.length},}[ \\t]*$`);
  const lines: string[] = [];
  let at = from;
  while (at < text.length) {
    const line = lineAt(text, at);
    if (closing.test(line.text)) return { end: line.end, body: lines.join('\n'), isClosed: true };
    if (isNested && /^[^\s>]/.test(line.text)) return { end: at - 1, body: '', isClosed: false };
    lines.push(line.text);
    at = line.end + 1;
  }
  return { end: text.length, body: lines.join('\n'), isClosed: false };
}

function skipHtml(text: string, from: number, kind: string): number | undefined {
  const closing = kind === '!--' ? /-->/g : /<\/(?:pre|script|style|textarea)>/gi;
  closing.lastIndex = from;
  const found = closing.exec(text);
  return found ? lineAt(text, found.index).end : undefined;
}

const tag = /^ {0,3}<\/?([a-z][a-z\d-]*)(?=[\s/>]|$)/i;
const wholeTag = /^ {0,3}<\/?[a-z][^<>]*>[ \t]*$/i;

/** Whether a line begins HTML that goes on to the next blank line. */
function opensHtml(line: string, isAfterBlank: boolean): boolean {
  const name = tag.exec(line)?.[1]?.toLowerCase();
  return name !== undefined && (htmlBlockNames.includes(name) || (isAfterBlank && wholeTag.test(line)));
}

/** Where a document's blocks stand, and where its prose can be cut without changing what it says. */
export interface DocumentLayout {
  fences: PelmFence[];
  /** Starts of paragraphs and headings that belong to nothing before them. */
  cuts: number[];
  /** Those, and all other lines that begin a part of the text which could stand elsewhere, such as a list's next item. */
  starts: number[];
  /** The points of a list that follow another line at once. */
  points: number[];
}

/**
 * Finds the `pelm` blocks of a document. Every reader of documents goes through this one, so that all of them see
 * the same blocks: those at the top level, not the ones shown inside another fence, a comment, a list or a quote.
 */
export function scanDocument(text: string): DocumentLayout {
  const fences: PelmFence[] = [];
  const cuts: number[] = [];
  const starts: number[] = [];
  const points: number[] = [];
  // Taken from the end, since taking the first of thousands moves all others.
  const conflicts = findConflicts(text).reverse();
  // Kinds of HTML that are opened and never closed: looking for their end again and again would take too long.
  const unclosed = new Set<string>();
  let isInList = false;
  let isInHtml = false;
  let isAfterBlank = true;
  let at = findBodyStart(text);
  while (at < text.length) {
    const line = lineAt(text, at);
    let next = line.end + 1;
    const [, lead = '', fence, info = '', html] = opener.exec(line.text) ?? [];
    if (!/^\s/.test(line.text) && isAfterBlank && line.text !== '') isInList = false;
    if (listItem.test(line.text)) isInList = true;
    const isStart = isAfterBlank || (Boolean(fence) && !isInHtml);
    if (isStart && unclosed.size === 0 && /^\S/.test(line.text)) {
      starts.push(at);
      if (isAfterBlank && freshStart.test(line.text)) cuts.push(at);
    } else if (isPoint(line.text) && !isInHtml && unclosed.size === 0) points.push(at);
    const isNested = /[^ ]/.test(lead) || lead.length > 3 || (isInList && lead !== '');
    while ((conflicts.at(-1)?.start ?? at) < at) conflicts.pop();
    if (conflicts.at(-1)?.start === at) {
      fences.push(readConflict(text, at, false, conflicts));
      next = lineAt(text, fences.at(-1)?.end ?? next).end + 1;
      isInList = false;
    } else if (fence && !isNested && info.trim() === 'pelm') {
      const start = at + lead.length;
      if (lead === '' && fence === '```') {
        const block = readStandardFence(text, start, next);
        const isTorn = (conflicts.at(-1)?.start ?? block.end) < block.end;
        fences.push(isTorn ? readConflict(text, start, true, conflicts) : block);
      } else {
        const region = readRegion(text, next, fence, false);
        const body = region.body.replace(new RegExp(`^ {0,${lead.length}}`, 'gm'), '');
        fences.push({ start, body, end: region.end });
      }
      next = lineAt(text, fences.at(-1)?.end ?? next).end + 1;
      isInList = false;
    } else if (fence && !isInHtml) {
      next = readRegion(text, next, fence, isNested).end + 1;
    } else if (html && !isInHtml) {
      const kind = html === '!--' ? html : 'tag';
      const end = unclosed.has(kind) ? undefined : skipHtml(text, at + lead.length + html.length + 1, html);
      if (end === undefined) unclosed.add(kind);
      next = (end ?? line.end) + 1;
    }
    isInHtml =
      !isBlankText(line.text) && (isInHtml || opensHtml(line.text, isAfterBlank)) && info.trim() !== 'pelm';
    isAfterBlank = isBlankText(line.text) || (Boolean(fence) && !isInHtml);
    at = Math.max(next, line.end + 1);
  }
  return { fences, cuts, starts, points };
}

export function findPelmFences(text: string): PelmFence[] {
  return scanDocument(text).fences;
}

/** What stands outside the blocks. */
export function withoutFences(text: string, fences: readonly PelmFence[]): string {
  let prose = '';
  let at = 0;
  for (const { start, end } of fences) {
    prose += text.slice(at, start);
    at = end;
  }
  return prose + text.slice(at);
}

/** Without the empty ones. */
export const countLines = (text: string): number => text.match(/[^\n]+/g)?.length ?? 0;
