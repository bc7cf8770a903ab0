import type { BlockNode, BlockOwner, DocumentJson } from '@pelmor/contract';
import { parseBlockFence } from './blocks/parseBlockFence';
import { writeBlock } from './blocks/writeBlock';
import { haveSameContent } from './markdown/haveSameContent';
import { writeMarkdown } from './markdown/writeMarkdown';
import { NotMarkdown, sourceOfParagraph } from './markdown/writeTree';
import { parseBody } from './parseMarkdown';
import { coreSchema, typesWithTopLevelUid } from './schema/coreSchema';
import type { DocumentSchema } from './schema/DocumentSchema';
import { restorePreservedNodes } from './schema/preservedBlocks';
import { addFrontMatter, type FrontMatterOptions } from './text/addFrontMatter';

export interface WriteOptions extends FrontMatterOptions {
  /** Which plugin owns which block type; saved blocks name their plugin. */
  owners?: ReadonlyMap<string, BlockOwner> | undefined;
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

/** The inside of the fence that a node was read from, for blocks that are kept as they were. */
function rawBlock(node: BlockNode, schema: DocumentSchema): string | undefined {
  if (node.type === 'missingPluginBlock') return String(node.attrs?.rawText ?? '');
  const source = sourceOfParagraph(node);
  if (source?.isBlock) return source.text;
  const { language, body } = node.attrs ?? {};
  if (node.type !== 'codeBlock' || language !== 'pelm' || typeof body !== 'string') return undefined;
  return isUnknownBlock(body, schema) ? body : undefined;
}

function writeRawBlock(text: string): string {
  const longest = Math.max(2, ...(text.match(/^`{3,}/gm) ?? []).map((ticks) => ticks.length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}pelm\n${text}\n${fence}\n`;
}

function isMarkdown(node: BlockNode): boolean {
  if (typesWithTopLevelUid.has(node.type)) return !node.attrs?.uid || isBlank(node);
  return listTypes.has(node.type) || node.type === 'horizontalRule';
}

// Words without anything that markdown could take for a sign.
const plainText = /^\p{L}(?:[\p{L}\p{N},;'"?%()/-]| (?! )|[.:](?= |$))*(?<! )$/u;

/** Whether the markdown of a node can't be misread, so that reading it back to be sure can be spared. */
function isPlain(node: BlockNode): boolean {
  const content = node.content ?? [];
  if (node.type === 'text') return !node.marks?.length && plainText.test(node.text ?? '');
  if (node.type === 'paragraph') return content.length <= 1 && content.every(isPlain);
  if (node.type === 'listItem') return content[0]?.content?.length === 1 && content.every(isPlain);
  return listTypes.has(node.type) && content.every(isPlain);
}

function isFootnote(node: BlockNode): boolean {
  return Boolean(sourceOfParagraph(node)?.text.startsWith('[^'));
}

interface Piece {
  text: string;
  isBlock: boolean;
}

const cut: BlockNode = { type: 'paragraph', content: [{ type: 'text', text: 'PELMCUT' }] };

class BodyWriter {
  private readonly pieces: Piece[] = [];

  constructor(
    private readonly schema: DocumentSchema,
    private readonly nodes: readonly BlockNode[],
    private readonly owners?: ReadonlyMap<string, BlockOwner>,
  ) {}

  write(): string {
    const parts: (string | BlockNode[])[] = [];
    for (const node of this.nodes) {
      const raw = rawBlock(node, this.schema);
      const last = parts.at(-1);
      if (raw !== undefined) parts.push(writeRawBlock(raw));
      else if (!isMarkdown(node)) parts.push(writeBlock(node, this.schema, this.owners));
      else if (Array.isArray(last)) last.push(node);
      else parts.push([node]);
    }
    const texts = this.writeTogether(parts.filter((part) => Array.isArray(part)));
    for (const part of parts) {
      if (!Array.isArray(part)) this.addBlock(part);
      else if (texts) this.pieces.push({ text: texts.shift() ?? '', isBlock: false });
      else this.addApart(part);
    }
    return this.join();
  }

  /** The markdown of every run of nodes; nothing when one of them holds what markdown can't. */
  private writeTogether(runs: readonly BlockNode[][]): string[] | undefined {
    const nodes = runs.flatMap((run, index) => (index === 0 ? run : [cut, ...run]));
    const texts = this.tryMarkdown(nodes)?.split('\n\nPELMCUT\n\n');
    return texts?.length === runs.length ? texts : undefined;
  }

  private addBlock(text: string) {
    this.pieces.push({ text, isBlock: true });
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
  private addApart(nodes: readonly BlockNode[]) {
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
      if (good > 0) this.pieces.push({ text, isBlock: false });
      const next = rest[good];
      if (next) this.addBlock(writeBlock(next, this.schema, this.owners));
      rest = rest.slice(good + 1);
    }
  }

  private join(): string {
    return this.pieces
      .map(({ text, isBlock }, index) => {
        // A document that begins with a block has had an empty line around it from its first version on.
        if (isBlock) return index === 0 ? `\n${text}\n` : text;
        return index === this.pieces.length - 1 ? text : `${text}\n\n`;
      })
      .join('');
  }
}

/** Writes a document's body, without front matter. */
export function writeBody(
  document: BlockNode,
  schema: DocumentSchema = coreSchema,
  owners?: ReadonlyMap<string, BlockOwner>,
): string {
  return new BodyWriter(schema, restorePreservedNodes(document).content ?? [], owners).write();
}

/** Writes the editor's JSON (or its text) as a document. */
export function documentJsonToMarkdown(
  document: DocumentJson | string,
  schema: DocumentSchema = coreSchema,
  options: WriteOptions = {},
): string {
  const json = typeof document === 'string' ? (JSON.parse(document) as DocumentJson) : document;
  return addFrontMatter(writeBody(json, schema, options.owners), options);
}

/** A serialiser for editor nodes, which give their JSON themselves, or for that JSON. */
export function createMarkdownSerializer(
  schema: DocumentSchema,
  owners?: ReadonlyMap<string, BlockOwner>,
): { serialize(node: BlockNode | { toJSON(): unknown }): string } {
  return {
    serialize: (node) => writeBody(('toJSON' in node ? node.toJSON() : node) as BlockNode, schema, owners),
  };
}
