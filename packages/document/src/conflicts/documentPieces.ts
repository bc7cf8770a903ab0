import { hasUid, typesWithTopLevelUid } from '../schema/coreSchema';
import { scanDocument } from '../text/findPelmFences';
import { readFrontMatter } from '../text/frontMatter';
import { isBlankText } from '../text/isBlankText';

/** A block or a paragraph of a document. */
export interface Piece {
  /** The line that ends what stands before it, and the blank lines between. */
  before: string | undefined;
  gap: string[];
  lines: string[];
  text: string;
  /** What a block is; markdown and blocks of prose are "prose", since a save makes one of the other. */
  type: string;
  isBlock: boolean;
  uid: string | undefined;
  section: Section;
}

/** A separator and what follows it; the first section has none. */
export interface Section {
  head: Piece | undefined;
  /** The line with its name. */
  name: string | undefined;
  pieces: Piece[];
}

export interface DividedDocument {
  frontMatter: string[];
  sections: Section[];
  /** The blank lines at the end. */
  rest: string[];
}

function ownValue(lines: string[], name: string): string | undefined {
  const pattern = new RegExp(`^(?: {2})?${name}: *["']?([^\\s"']+)`);
  return lines.map((line) => pattern.exec(line)?.[1]).find(Boolean);
}

function describe(lines: string[], isBlock: boolean): Pick<Piece, 'type' | 'uid'> {
  const type = isBlock ? (ownValue(lines, 'type') ?? '') : 'prose';
  return {
    type: typesWithTopLevelUid.has(type) || !hasUid(type) ? 'prose' : type,
    uid: isBlock ? ownValue(lines, 'uid') : undefined,
  };
}

/** Cuts a text into pieces that can change places; joined again, they are the same text. */
export function divideDocument(text: string): DividedDocument {
  const { fences, starts } = scanDocument(text);
  const bodyStart = readFrontMatter(text)?.end ?? 0;
  const frontMatter = text.slice(0, bodyStart).split('\n').slice(0, -1);
  const cuts = new Map(starts.map((start) => [start, false]));
  for (const { start, end } of fences) {
    const next = text.indexOf('\n', end) + 1;
    if (next > 0 && !cuts.get(next)) cuts.set(next, false);
    cuts.set(text.lastIndexOf('\n', start - 1) + 1, true);
  }
  const sections: Section[] = [{ head: undefined, name: undefined, pieces: [] }];
  const uids = new Set<string | undefined>();
  let gap: string[] = [];
  let at = bodyStart;
  let before = frontMatter.at(-1);
  let open: { lines: string[]; isBlock: boolean; gap: string[]; before: string | undefined } | undefined;
  const close = () => {
    if (!open) return;
    const { lines, isBlock } = open;
    const described = { ...open, ...describe(lines, isBlock), text: lines.join('\n') };
    // A copy made in another editor: the first keeps the id, as in ours.
    if (uids.has(described.uid)) described.uid = undefined;
    uids.add(described.uid);
    const isHead = described.type === 'request-separator';
    const name = isHead ? lines.find((line) => /^ +label: *\S/.test(line)) : undefined;
    if (isHead) sections.push({ head: undefined, name, pieces: [] });
    const section = sections.at(-1) as Section;
    const piece = { ...described, section };
    if (isHead) section.head = piece;
    else section.pieces.push(piece);
    open = undefined;
  };
  for (const line of text.slice(bodyStart).split('\n')) {
    const isBlock = cuts.get(at);
    at += line.length + 1;
    if (isBlankText(line)) {
      gap.push(line);
      continue;
    }
    if (isBlock !== undefined) close();
    if (open) open.lines.push(...gap, line);
    else open = { before, gap, lines: [line], isBlock: isBlock ?? false };
    gap = [];
    before = line;
  }
  close();
  return { frontMatter, sections, rest: gap };
}
