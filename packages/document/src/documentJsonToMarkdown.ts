import type { BlockNode, BlockOwner, DocumentJson } from '@pelmor/contract';
import { parseBlockFence } from './blocks/parseBlockFence';
import { pluginStamp, writeBlock } from './blocks/writeBlock';
import { haveSameContent } from './markdown/haveSameContent';
import { writeMarkdown } from './markdown/writeMarkdown';
import { NotMarkdown, sourceOfParagraph } from './markdown/writeTree';
import { parseBody } from './parseMarkdown';
import { coreSchema, typesWithTopLevelUid } from './schema/coreSchema';
import type { DocumentSchema } from './schema/DocumentSchema';
import { restorePreservedNodes } from './schema/preservedBlocks';
import { addFrontMatter, type FrontMatterOptions } from './text/addFrontMatter';
import { type SavedBlock, SavedText } from './text/SavedText';
import { WriteCache } from './text/WriteCache';

export interface WriteOptions extends FrontMatterOptions {
  /** Which plugin owns which block type; saved blocks name their plugin. */
  owners?: ReadonlyMap<string, BlockOwner> | undefined;
  cache?: WriteCache | undefined;
}

const listTypes = new Set(['bulletList', 'orderedList']);

function textOf(node: BlockNode): string {
  return node.text ?? (node.content ?? []).map(textOf).join('');
}

function isBlank(node: BlockNode): boolean {
  return textOf(node).trim() === '' && String(node.attrs?.body ?? '').trim() === '';
}

function isUnknownBlock(body: string, schema: DocumentSchema): boolean {
  try {
    return parseBlockFence(body, schema).type === 'codeBlock';
  } catch {
    return false;
  }
}

/** The text that a node was read from, for what is kept as it was. */
function rawText(node: BlockNode, schema: DocumentSchema): string | undefined {
  if (node.type === 'missingPluginBlock') return writeRawBlock(String(node.attrs?.rawText ?? ''));
  const source = sourceOfParagraph(node);
  if (source?.isBlock) return writeRawBlock(source.text);
  if (source?.isPassage) return `${source.text}\n`;
  const { language, body } = node.attrs ?? {};
  if (node.type !== 'codeBlock' || language !== 'pelm' || typeof body !== 'string') return undefined;
  return isUnknownBlock(body, schema) ? writeRawBlock(body) : undefined;
}

function writeRawBlock(text: string): string {
  const longest = Math.max(2, ...(text.match(/^`{3,}/gm) ?? []).map((ticks) => ticks.length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}pelm\n${text}\n${fence}\n`;
}

/** A table is a block in a document, and markdown in a `.md` file. */
function isMarkdown(node: BlockNode, isMarkdownFile = false): boolean {
  if (typesWithTopLevelUid.has(node.type)) return !node.attrs?.uid || isBlank(node);
  return (
    listTypes.has(node.type) || node.type === 'horizontalRule' || (isMarkdownFile && node.type === 'table')
  );
}

// Words without anything that markdown could take for a sign.
const plainText = /^\p{L}(?:[\p{L}\p{N},;'"?%()/-]|_(?=[\p{L}\p{N}])| (?! )|[.:](?= |$))*(?<! )$/u;

/** Whether the markdown of a node can't be misread, so that reading it back to be sure can be spared. */
function isPlain(node: BlockNode): boolean {
  const content = node.content ?? [];
  if (node.type === 'text') return !node.marks?.length && plainText.test(node.text ?? '');
  if (node.type === 'paragraph') return content.length <= 1 && content.every(isPlain);
  if (node.type === 'heading') return content.length === 1 && content.every(isPlain);
  if (node.type === 'listItem') {
    const [first, ...others] = content;
    return (
      first?.content?.length === 1 &&
      isPlain(first) &&
      others.every((one) => listTypes.has(one.type) && isPlain(one))
    );
  }
  return listTypes.has(node.type) && content.every(isPlain);
}

function isFootnote(node: BlockNode): boolean {
  return Boolean(sourceOfParagraph(node)?.text.startsWith('[^'));
}

function mayDefine({ text, content }: BlockNode): boolean {
  return Boolean(text?.includes(']:') || content?.some(mayDefine));
}

interface Piece {
  text: string;
  isBlock: boolean;
}

/** Neighbouring nodes that are written together: one block, or a stretch of markdown. */
interface Part {
  nodes: BlockNode[];
  pieces: Piece[];
  isBlock: boolean;
}

const cut: BlockNode = { type: 'paragraph', content: [{ type: 'text', text: 'PELMCUT' }] };

class BodyWriter {
  private readonly parts: Part[] = [];

  constructor(
    private readonly schema: DocumentSchema,
    private readonly nodes: readonly BlockNode[],
    private readonly owners: ReadonlyMap<string, BlockOwner> | undefined,
    private readonly cache: WriteCache,
    private readonly isMarkdownFile: boolean,
  ) {}

  write(saved?: SavedText): string {
    for (const node of this.nodes) {
      const raw = rawText(node, this.schema);
      const last = this.parts.at(-1);
      const isBlock = raw !== undefined || !isMarkdown(node, this.isMarkdownFile);
      if (!isBlock && last?.isBlock === false) last.nodes.push(node);
      else {
        const pieces = isBlock ? [this.blockPiece(node, raw)] : [];
        this.parts.push({ nodes: [node], pieces, isBlock });
      }
    }
    this.writeProse();
    const written = this.join();
    return saved ? this.keepSaved(written, saved) : written.join('');
  }

  private writeProse(): void {
    const prose = this.parts.filter(({ isBlock }) => !isBlock);
    // A link's or a footnote's definition changes how the other runs are read.
    const canReuse = !prose.some(({ nodes }) => nodes.some(mayDefine));
    const known = ({ nodes }: Part) => (canReuse ? this.cache.resultsOf(nodes) : new Map());
    const unwritten = prose.filter((part) => {
      part.pieces = known(part).get('prose') ?? [];
      return part.pieces.length === 0;
    });
    if (unwritten.length === 0) return;
    const texts = this.writeTogether(unwritten.map(({ nodes }) => nodes));
    for (const [index, part] of unwritten.entries()) {
      part.pieces = texts ? [{ text: texts[index] ?? '', isBlock: false }] : this.writeApart(part.nodes);
      known(part).set('prose', part.pieces);
    }
  }

  private blockPiece(node: BlockNode, raw?: string): Piece {
    const text = raw ?? this.cache.ofNodes([node], 'block', () => writeBlock(node, this.schema, this.owners));
    return { text, isBlock: true };
  }

  /** The markdown of every run of nodes; nothing when one of them holds what markdown can't. */
  private writeTogether(runs: readonly BlockNode[][]): string[] | undefined {
    const nodes = runs.flatMap((run, index) => (index === 0 ? run : [cut, ...run]));
    const texts = this.tryMarkdown(nodes)?.split('\n\nPELMCUT\n\n');
    return texts?.length === runs.length ? texts : undefined;
  }

  /** The markdown of nodes, if reading it gives the same nodes again. */
  private tryMarkdown(nodes: readonly BlockNode[]): string | undefined {
    try {
      const text = writeMarkdown(nodes);
      if (nodes.every(isPlain)) return text;
      // A comment that doesn't end would take the blocks after it along.
      if (text.lastIndexOf('<!--') > text.lastIndexOf('-->')) return undefined;
      // A reference is only read as one where its footnote is known.
      const others = text.includes('[^')
        ? this.nodes.filter((node) => isFootnote(node) && isMarkdown(node) && !nodes.includes(node))
        : [];
      const whole = [text, ...others.map((footnote) => sourceOfParagraph(footnote)?.text)].join('\n\n');
      return haveSameContent(parseBody(whole, this.schema, 0), [...nodes, ...others]) ? text : undefined;
    } catch (error) {
      if (error instanceof NotMarkdown) return undefined;
      throw error;
    }
  }

  /** Writes what markdown can't hold as blocks, and the rest as markdown. */
  private writeApart(nodes: readonly BlockNode[]): Piece[] {
    const pieces: Piece[] = [];
    let rest = nodes;
    while (rest.length > 0) {
      let good = 0;
      let bad = rest.length + 1;
      let text = '';
      while (bad - good > 1) {
        const middle = Math.floor((good + bad) / 2);
        const tried = this.tryMarkdown(rest.slice(0, middle));
        if (tried === undefined) bad = middle;
        else {
          good = middle;
          text = tried;
        }
      }
      if (good > 0) pieces.push({ text, isBlock: false });
      const next = rest[good];
      if (next) pieces.push(this.blockPiece(next));
      rest = rest.slice(good + 1);
    }
    return pieces;
  }

  /** The text of every part, with the line breaks that follow it. */
  private join(): string[] {
    const last = this.parts.at(-1)?.pieces.at(-1);
    return this.parts.map(({ pieces }, part) =>
      pieces
        .map((piece, index) => {
          const { text, isBlock } = piece;
          // A document that begins with a block has had an empty line around it from its first version on.
          if (isBlock) return part + index === 0 ? `\n${text}\n` : text;
          return piece === last ? text : `${text}\n\n`;
        })
        .join(''),
    );
  }

  private findSaved(saved: SavedText): (SavedBlock | undefined)[] {
    const written = this.parts.map(({ isBlock, pieces }) =>
      isBlock ? saved.findWritten(pieces[0]?.text.slice(0, -1) ?? '') : undefined,
    );
    return this.parts.map(({ isBlock, nodes: [node] }, part) => {
      if (written[part] || !isBlock || !node) return written[part];
      return saved.findSame(node, { ...node.attrs, ...pluginStamp(node, this.schema, this.owners) });
    });
  }

  private keptText(part: number, block: SavedBlock | undefined, written: string): string {
    const [node] = this.parts[part]?.nodes ?? [];
    const { text, style, colorIndex = node?.attrs?.colorIndex } = block ?? {};
    if (!node || !style) return text ?? written;
    // Beside another of the same colour, a section gets a new one in the editor, which isn't the user's change.
    const kept = colorIndex === undefined ? node : { ...node, attrs: { ...node.attrs, colorIndex } };
    return this.cache
      .ofNodes([node], `as saved ${colorIndex} ${JSON.stringify(style)}`, () =>
        writeBlock(kept, this.schema, this.owners, style),
      )
      .trimEnd();
  }

  /** Leaves what hasn't changed as it stands in the saved text. */
  private keepSaved(written: readonly string[], saved: SavedText): string {
    const blocks = this.findSaved(saved);
    let result = '';
    let last: number | undefined = -1;
    let between = '';
    let nodes: BlockNode[] = [];
    for (const [part, text] of written.entries()) {
      const block = this.parts[part]?.isBlock ? /^(\n?)([\s\S]*?)(\n+)$/.exec(text) : undefined;
      if (!block) {
        between += text;
        nodes = this.parts[part]?.nodes ?? [];
        continue;
      }
      const [, before = '', own = '', after = ''] = block;
      const index = blocks[part]?.index;
      result += saved.between(last, index, nodes, between + before) + this.keptText(part, blocks[part], own);
      last = index;
      between = after;
      nodes = [];
    }
    return result + saved.between(last, saved.length, nodes, between);
  }
}

/** Writes a document's body, without front matter. */
export function writeBody(
  document: BlockNode,
  schema: DocumentSchema = coreSchema,
  owners?: ReadonlyMap<string, BlockOwner>,
  savedText?: string,
  cache = new WriteCache(),
  isMarkdownFile = false,
): string {
  const saved = savedText ? new SavedText(savedText, schema, cache) : undefined;
  const nodes = (document.content ?? []).map((node) =>
    cache.ofNodes([node], 'restored', () => restorePreservedNodes(node)),
  );
  return new BodyWriter(schema, nodes, owners, cache, isMarkdownFile).write(saved);
}

/** Writes the editor's JSON (or its text) as a document. */
export function documentJsonToMarkdown(
  document: DocumentJson | string,
  schema: DocumentSchema = coreSchema,
  options: WriteOptions = {},
): string {
  const json = typeof document === 'string' ? (JSON.parse(document) as DocumentJson) : document;
  const text = addFrontMatter(
    writeBody(json, schema, options.owners, options.savedText, options.cache),
    options,
  );
  return /^[^\n]*\r\n/.test(options.savedText ?? '') ? text.replaceAll('\n', '\r\n') : text;
}

/** Writes `.md` files from editor nodes, which give their JSON themselves, or from that JSON. */
export function createMarkdownSerializer(
  schema: DocumentSchema,
  owners?: ReadonlyMap<string, BlockOwner>,
): { serialize(node: BlockNode | { toJSON(): unknown }): string } {
  return {
    serialize: (node) => {
      const json = ('toJSON' in node ? node.toJSON() : node) as BlockNode;
      return writeBody(json, schema, owners, undefined, undefined, true);
    },
  };
}
