import type { BlockNode, DocumentJson } from '@pelmor/contract';
import {
  countLines,
  findPelmFences,
  mostLinesOfPassage,
  parseMarkdown,
  withoutFences,
} from '@pelmor/document';
import { hasMoreWork, isSlowToDraw } from '@pelmor/engine';
import type { Schema } from '@tiptap/pm/model';

/** Drawing the blocks of such a document would freeze the window for seconds. */
export class LongDocument extends Error {}

const LONGEST_TEXT = 10_000_000;
const LONGEST_PROSE = 400_000;
const MOST_LINES_OF_PROSE = 6000;
const MOST_BLOCKS = 5000;
const MOST_ROWS = 4000;
/** About 2,500 blocks, or 3,000 rows of a table. */
const MOST_NODES = 20_000;
/** A text of this length takes as long to draw as a node. */
const LETTERS_OF_NODE = 20;

/** Finds most long documents without the time that reading them takes. */
function isLongText(text: string): boolean {
  const fences = findPelmFences(text);
  const prose = withoutFences(text, fences);
  if (text.length > LONGEST_TEXT || prose.length > LONGEST_PROSE || fences.length > MOST_BLOCKS) return true;
  if (countLines(prose) > MOST_LINES_OF_PROSE) return true;
  return (text.match(/^ *- row:/gm)?.length ?? 0) > MOST_ROWS;
}

/** A section's name is drawn like text. */
const weightOf = ({ text = '', attrs, content = [] }: BlockNode): number =>
  content.reduce(
    (sum, child) => sum + weightOf(child),
    1 + (text.length + String(attrs?.label ?? '').length) / LETTERS_OF_NODE,
  );

/** The items of a list and the cells of a table are drawn together. */
const MOST_WORK_OF_BLOCK = 40_000;

/** What the browser lays out in one piece each. A `body` is shown by a code editor, which draws only a part of it. */
const paragraphsOf = ({ attrs: { body: _, ...shown } = {}, content = [] }: BlockNode): string[] => [
  JSON.stringify(shown),
  content.map(({ text = ' ' }) => text).join(''),
  ...content.flatMap(paragraphsOf),
];
const isHeavy = (node: BlockNode, mostNodes: number): boolean =>
  weightOf(node) > mostNodes ||
  (node.content ?? []).some((block) => {
    const paragraphs = paragraphsOf(block);
    return paragraphs.some(isSlowToDraw) || hasMoreWork(paragraphs.join('\n'), MOST_WORK_OF_BLOCK);
  });

/** A document may show fifty links at once, each with its blocks: 250 of them, or 300 rows of a table. */
const MOST_NODES_OF_LINK = 2000;
export const isLongForLink = (content: BlockNode[] = []): boolean =>
  isHeavy({ type: 'doc', content }, MOST_NODES_OF_LINK);

/** Without any text, the browser looks through all blocks for a place for the cursor, again and again. */
const MOST_BLOCKS_WITHOUT_TEXT = 1000;
const holdsText = ({ text, content = [] }: BlockNode): boolean => Boolean(text) || content.some(holdsText);

/** A list or table that was too long to read, and stands as source. Saving it from here would make a block of it. */
const holdsLongPassage = ({ text = '', marks = [], content = [] }: BlockNode): boolean =>
  (countLines(text) > mostLinesOfPassage && !marks.some(({ attrs }) => attrs?.isBlock || attrs?.isPassage)) ||
  content.some(holdsLongPassage);

/** What was read for the next editor, by the types that it may hold. */
let ahead: { text: string; types: string; json: DocumentJson } | undefined;
const typesOf = ({ nodes, marks }: Schema): string => Object.keys({ ...nodes, ...marks }).join();

/** Reading a long text takes as long as drawing it. As two tasks, they hold up the window half as long. */
export function parseAhead(text: string, schema: Schema): void {
  if (!isLongText(text)) ahead = { text, types: typesOf(schema), json: parseMarkdown(text, schema) };
}

function parse(text: string, schema: Schema): DocumentJson {
  const found = ahead?.text === text && ahead.types === typesOf(schema) ? ahead.json : undefined;
  ahead = undefined;
  return found ?? parseMarkdown(text, schema);
}

export function parseForEditor(text: string, schema: Schema, allowsLong: boolean): DocumentJson {
  if (!allowsLong && isLongText(text)) throw new LongDocument();
  const json = parse(text, schema);
  const isLong = () =>
    isHeavy(json, MOST_NODES) ||
    holdsLongPassage(json) ||
    (json.content.length > MOST_BLOCKS_WITHOUT_TEXT && !holdsText(json));
  if (!allowsLong && isLong()) throw new LongDocument();
  return json;
}
