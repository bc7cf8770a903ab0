import { parsePelmBlockYaml } from '../blocks/parsePelmBlocks';
import { emptyLineMarker } from '../blocks/readBlock';
import { firstIdsOf } from '../schema/firstIds';
import { scanDocument } from '../text/findPelmFences';
import { readFrontMatter } from '../text/frontMatter';
import { isBlankText } from '../text/isBlankText';
import { isProse } from './alike';
import { isQuiet } from './meaningOf';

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
  /** The id as written: a copy made in another editor has that of its original. */
  writtenId: string | undefined;
  /** The id that a block without one of its own gets when its text is opened (`firstIdsOf`). */
  firstId: string | undefined;
  /** The name that a separator gives its section, but for numbers: whoever puts a step between others numbers them anew. */
  label: string | undefined;
  section: Section;
}

/** A separator and what follows it. That of the first section has no lines. */
export type Section = [separator: Piece, ...pieces: Piece[]];

const SEPARATOR = 'request-separator';
export const isSeparator = ({ type }: Piece): boolean => type === SEPARATOR;

export interface DividedDocument {
  frontMatter: string[];
  sections: Section[];
  /** The blank lines at the end. */
  rest: string[];
}

/** The lines before the content of a block, as a save writes them. Whoever writes by hand may write JSON, or use braces. */
const savedHeader = /^---\ntype: [\w-]+\n(?:attrs:\n(?: {2}\w+: ?[^"'|>\n].*\n)+)?(?=content:|---)/m;
const linesOf = ['type', 'uid', 'label'].map(
  (name) => new RegExp(`^(?: {2})?${name}: *["']?([^"'\\r\\n]+)`, 'm'),
);

type Cut = Pick<Piece, 'before' | 'gap' | 'lines' | 'isBlock'>;

function describe({ isBlock, lines }: Cut, text: string): Pick<Piece, 'type' | 'uid' | 'label'> {
  if (!isBlock) return { type: text ? 'prose' : SEPARATOR, uid: undefined, label: undefined };
  const header = savedHeader.exec(text)?.[0];
  const block = header === undefined && parsePelmBlockYaml(lines.slice(1, -1).join('\n'));
  const found = block
    ? [block.type, block.attrs?.uid, block.attrs?.label]
    : linesOf.map((line) => line.exec(header ?? text)?.[1]);
  const [type = '', uid, label] = found.map((value) => (value ? String(value) : undefined));
  return {
    type: isProse(type) ? 'prose' : type,
    uid,
    // A save gives the same one to all sections without a name.
    label: isQuiet('label', label) ? undefined : label?.replace(/\d+\b/g, ''),
  };
}

/** Cuts a text into pieces that can change places; joined again, they are the same text. */
export function divideDocument(text: string, dividesLists = false): DividedDocument {
  const { fences, starts, points } = scanDocument(text);
  const bodyStart = readFrontMatter(text)?.end ?? 0;
  const frontMatter = text.slice(0, bodyStart).split('\n').slice(0, -1);
  const cuts = new Map([...starts, ...(dividesLists ? points : [])].map((start) => [start, false]));
  const ended = `${text}\n`;
  for (const { start, end } of fences) {
    cuts.set(ended.indexOf('\n', end) + 1, false);
    cuts.set(text.lastIndexOf('\n', start - 1) + 1, true);
  }
  const sections: Section[] = [];
  const uids = new Set<string | undefined>([undefined]);
  const nextId = firstIdsOf(text);
  const start: Cut = { before: undefined, gap: [], lines: [], isBlock: false };
  let open = start;
  const close = () => {
    const text = open.lines.join('\n');
    const { type, uid, label } = describe(open, text);
    if (type === SEPARATOR) sections.push([] as unknown as Section);
    const section = sections.at(-1) as Section;
    // Of a copy made in another editor, the first keeps the id, as in ours.
    const firstId = open.isBlock && uids.has(uid) ? nextId(type) : undefined;
    section.push({
      ...open,
      type,
      uid: uid && (firstId ?? uid),
      writtenId: uid,
      firstId,
      label,
      text,
      section,
    });
    uids.add(uid);
  };
  let gap: string[] = [];
  let at = bodyStart;
  let before = frontMatter.at(-1);
  for (const line of text.slice(bodyStart).split('\n')) {
    const isBlock = cuts.get(at);
    at += line.length + 1;
    // An empty paragraph of the editor parts others, too.
    if (isBlankText(line) || line === emptyLineMarker) {
      gap.push(line);
      continue;
    }
    if (isBlock !== undefined || open === start) {
      close();
      open = { before, gap, lines: [line], isBlock: isBlock ?? false };
    } else open.lines.push(...gap, line);
    gap = [];
    before = line;
  }
  close();
  return { frontMatter, sections, rest: gap };
}

const plain = ['```pelm', '---', `type: ${SEPARATOR}`, '---', '```'];
/** What a separator without lines stands for. */
export const newSeparator = { isBlock: true, gap: [''], lines: plain, text: plain.join('\n') };

/**
 * A first request without a separator gets an empty one: the title above it doesn't belong to it, and stays where it goes. With
 * `titles`, only so many paragraphs are one.
 */
export function separateStart([start, ...others]: Section[], titles = Number.POSITIVE_INFINITY): Section[] {
  const [empty, ...pieces] = start as Section;
  const end = Math.min(
    pieces.findIndex(({ type }) => type !== 'prose'),
    titles,
  );
  if (end < 0) return [start as Section, ...others];
  const sections = [
    [empty, ...pieces.slice(0, end)],
    [{ ...empty }, ...pieces.slice(end)],
    ...others,
  ] as Section[];
  for (const section of sections.slice(0, 2)) for (const piece of section) piece.section = section;
  return sections;
}
