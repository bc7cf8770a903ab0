import type { BlockNode, DocumentJson } from '@pelmor/contract';
import { parseBlockFence } from './blocks/parseBlockFence';
import { splitBlock } from './blocks/readBlock';
import { readMarkdown } from './markdown/readMarkdown';
import { findFreeWord, setAside } from './markdown/setAside';
import { coreSchema } from './schema/coreSchema';
import type { DocumentSchema } from './schema/DocumentSchema';
import { countLines, type PelmFence, scanDocument, withoutFences } from './text/findPelmFences';
import { findBodyStart } from './text/frontMatter';
import { isBlankText } from './text/isBlankText';

function keepSource(text: string, schema: DocumentSchema, attrs?: Record<string, unknown>): BlockNode {
  const marks = 'source' in schema.marks ? [{ type: 'source', ...(attrs ? { attrs } : {}) }] : undefined;
  return { type: 'paragraph', content: [{ type: 'text', ...(marks ? { marks } : {}), text }] };
}

function readFence({ body, isConflict }: PelmFence, schema: DocumentSchema): BlockNode[] {
  if (isConflict) return [keepSource(body, schema, { isPassage: true })];
  try {
    const node = parseBlockFence(body, schema);
    const isRaw = node.attrs?.body === body || node.attrs?.rawText === body;
    // Where a closing fence was lost, the document goes on inside the block.
    return isRaw ? [node] : [node, ...parseProse(splitBlock(body).rest, schema)];
  } catch {
    return [body === '' ? { type: 'paragraph' } : keepSource(body, schema, { isBlock: true })];
  }
}

// Links and footnotes are only read as such together with the definitions that they refer to.
const definition = /^[ \t>]*\[(?:\\[\s\S]|[^[\]\\]){1,999}\]:/m;
const everyDefinition = new RegExp(definition, 'gm');
// The markdown parser takes more than twice the time for twice the text.
const pieceLength = 4000;
/** A longer list, table or paragraph would hold up its reader for a second, and is kept as it stands. */
const longestPassage = 100_000;
/** The time grows with the square of these. */
export const mostLinesOfPassage = 2000;
/** With definitions, the prose of a document is read in one piece. More of either would take seconds. */
const mostWithDefinitions = 250_000;
const mostLinesWithDefinitions = 5000;
const mostDefinitions = 1000;

const isLongPassage = (text: string) => text.length > longestPassage || countLines(text) > mostLinesOfPassage;

/** For many variants of one text and one schema: what they have in common is read once, and gives the same nodes. */
export type ParseCache = Map<string, BlockNode[] | undefined>;

class BodyReader {
  private readonly word: string;
  readonly content: BlockNode[] = [];

  constructor(
    private readonly text: string,
    private readonly schema: DocumentSchema,
    private readonly start: number,
    private readonly cache?: ParseCache,
    private readonly keepsProse = false,
  ) {
    this.word = findFreeWord(text);
  }

  private cached(kind: string, from: number, to: number, read: () => BlockNode[] | undefined) {
    if (!this.cache) return read();
    const key = `${kind} ${this.text.slice(from, to)}`;
    if (!this.cache.has(key)) this.cache.set(key, read());
    return this.cache.get(key);
  }

  read(from: number, to: number, fences: readonly PelmFence[]) {
    const kind = from > this.start ? 'later' : 'first';
    const nodes = this.cached(kind, from, to, () => this.readTogether(from, to, fences));
    if (nodes) for (const node of nodes) this.content.push(node);
    // Prose may swallow a block, such as an HTML tag right before it.
    else if (fences.length > 0) this.readApart(from, to, fences);
    else this.content.push(keepSource(this.text.slice(from, to).trim(), this.schema));
  }

  private readTogether(from: number, to: number, fences: readonly PelmFence[]): BlockNode[] | undefined {
    const prose = fences.length === 0 ? this.text.slice(from, to) : '';
    if ((this.keepsProse || isLongPassage(prose)) && !isBlankText(prose)) return undefined;
    const follows = from > this.start;
    const aside = setAside(this.text, this.word, from, to, fences);
    const readBlockAt = (index: number) => readFence(fences[index] as PelmFence, this.schema);
    try {
      return readMarkdown({ aside, follows }, this.schema, fences.length, readBlockAt);
    } catch {
      // Quotes or lists that are nested a thousand times exceed the stack.
      return undefined;
    }
  }

  /** Reads prose and blocks one by one, and long prose in pieces. */
  readApart(from: number, to: number, fences: readonly PelmFence[], cuts: readonly number[] = []) {
    let at = from;
    let nextCut = 0;
    const readProse = (end: number) => {
      for (let cut = cuts[nextCut]; cut !== undefined && cut < end; cut = cuts[nextCut]) {
        const isBeforeLong = isLongPassage(this.text.slice(cut, Math.min(cuts[nextCut + 1] ?? end, end)));
        // Pieces of a certain length would begin elsewhere in each variant.
        if (cut - at >= (this.cache || isBeforeLong ? 1 : pieceLength)) {
          this.read(at, cut, []);
          at = cut;
        }
        nextCut += 1;
      }
      this.read(at, end, []);
    };
    for (const fence of fences) {
      readProse(fence.start);
      const nodes = this.cached('block', fence.start, fence.end, () => readFence(fence, this.schema));
      this.content.push(...(nodes ?? []));
      at = fence.end;
    }
    readProse(to);
  }
}

function parseProse(text: string, schema: DocumentSchema): BlockNode[] {
  return isBlankText(text) ? [] : parseBody(text, schema, 0);
}

/** Whether what a piece of a document says may depend on the rest of it. */
export function holdsDefinitions(text: string): boolean {
  return text.includes(']:') && definition.test(text);
}

function isTooLongTogether(text: string, fences: readonly PelmFence[]): boolean {
  const prose = withoutFences(text, fences);
  return (
    prose.length > mostWithDefinitions ||
    countLines(prose) > mostLinesWithDefinitions ||
    (text.match(everyDefinition)?.length ?? 0) > mostDefinitions
  );
}

/** Reads what stands between two blocks, or before the first. */
export function parseBetween(text: string, followsBlock: boolean, schema: DocumentSchema): BlockNode[] {
  const reader = new BodyReader(text, schema, followsBlock ? -1 : 0);
  reader.read(0, text.length, []);
  return reader.content;
}

/** Reads a document's body, from a place outside all blocks to its end. */
export function parseBody(
  text: string,
  schema: DocumentSchema,
  from = findBodyStart(text),
  cache?: ParseCache,
): BlockNode[] {
  const { fences, cuts } = scanDocument(text);
  const needsAll = holdsDefinitions(text);
  const keepsProse = needsAll && isTooLongTogether(text, fences);
  const reader = new BodyReader(text, schema, from, cache, keepsProse);
  if (needsAll && !keepsProse) reader.read(from, text.length, fences);
  else reader.readApart(from, text.length, fences, cuts);
  return reader.content;
}

/**
 * Reads a document's text into the editor's JSON. It never fails: a block that can't be read becomes a paragraph of
 * its text. Blocks keep the `uid` that the text gives them; none is made up.
 */
export function parseMarkdown(
  text: string,
  schema: DocumentSchema = coreSchema,
  cache?: ParseCache,
): DocumentJson {
  const content = parseBody(text.replace(/\r\n?/g, '\n'), schema, undefined, cache);
  return { type: 'doc', content: content.length > 0 ? content : [{ type: 'paragraph' }] };
}
