/*
 * Turns a stretch of markdown, in which `pelm` blocks and file links are already replaced by
 * words, into the editor's block nodes. `readMarkdown` walks the top level in source order and
 * remembers where the last node ended, so that the blank lines in between can become empty
 * paragraphs. A fence that stands for a block goes to `readBlockAt`; other nodes go to `readFlow`,
 * which recurses through containers and leaves inline content to `readInline`. Each parsed text
 * gets a context of its own, since offsets only make sense against the text they were counted in.
 */
import type { BlockNode } from '@pelmor/contract';
import type { List, Nodes, RootContent, Table } from 'mdast';
import { emptyLineMarker } from '../blocks/readBlock';
import type { DocumentSchema } from '../schema/DocumentSchema';
import { isBlankText } from '../text/isBlankText';
import { MarkdownContext } from './MarkdownContext';
import { readMarkdownTree } from './markdownTree';
import { readInline } from './readInline';
import type { SetAside } from './setAside';

const emptyParagraph = (): BlockNode => ({ type: 'paragraph' });

/**
 * Leaves the `content` key out when there is nothing to hold, as for a heading without text.
 */
function withContent(node: BlockNode, content: BlockNode[]): BlockNode {
  return content.length > 0 ? { ...node, content } : node;
}

/**
 * The paragraph holds a single text with the context's source marks, the shape that
 * `sourceOfParagraph` looks for when the document is written again.
 */
function sourceParagraph(text: string, context: MarkdownContext): BlockNode[] {
  if (text.trim() === '') return [];
  const marks = context.sourceMark();
  return [{ type: 'paragraph', content: [{ type: 'text', ...(marks.length > 0 ? { marks } : {}), text }] }];
}

/** Content that the editor requires: a quote or an item holds at least a paragraph. */
function readContainer(children: readonly RootContent[], context: MarkdownContext, needsParagraph: boolean) {
  const content = children.flatMap((child) => readFlow(child, context));
  const lacksParagraph = needsParagraph && content[0]?.type !== 'paragraph';
  // An item that begins with a code block becomes an empty paragraph and the code block; a quote
  // that begins with a list stays as it is. `writeItem` takes the added paragraph out again.
  return content.length === 0 || lacksParagraph ? [emptyParagraph(), ...content] : content;
}

function readList(list: List, context: MarkdownContext): BlockNode {
  // One item with one block has no gap that could be tight or loose, so `* a` records nothing,
  // while two items without blank lines between them get `tight: true`.
  const couldBeTight = list.children.length > 1 || list.children.some((item) => item.children.length > 1);
  const isTight = couldBeTight && !list.spread && !list.children.some((item) => item.spread);
  // Only what differs from the default is kept: a list from 3 gets `start: 3`, one from 1 gets no
  // `start`.
  const attrs = {
    ...(list.ordered && list.start !== 1 ? { start: list.start } : {}),
    ...(isTight ? { tight: true } : {}),
  };
  return {
    type: list.ordered ? 'orderedList' : 'bulletList',
    ...(Object.keys(attrs).length > 0 ? { attrs } : {}),
    content: list.children.map((item) => ({
      type: 'listItem',
      content: readContainer(item.children, context, true),
    })),
  };
}

function readTable(table: Table, context: MarkdownContext): BlockNode {
  return {
    type: 'table',
    content: table.children.map((row) => ({
      type: 'tableRow',
      content: row.children.map((cell, column) => {
        // Markdown aligns whole columns, the editor single cells, so the column's value is copied
        // into each cell. Every cell holds exactly one paragraph, which `writeTable` requires on
        // the way back.
        const align = table.align?.[column];
        return {
          type: 'tableCell',
          attrs: { colspan: 1, rowspan: 1, colwidth: null, ...(align ? { align } : {}) },
          content: [withContent(emptyParagraph(), readInline(cell.children, [], context))],
        };
      }),
    })),
  };
}

/** The text of a paragraph in which older documents keep empty lines: each marker is an empty paragraph. */
function splitAtMarkers(source: string, context: MarkdownContext): BlockNode[] {
  // Each piece but the first follows a marker, so n markers give n empty paragraphs. With "a", a
  // marker and "b" on three lines, the result is a paragraph, an empty one and a paragraph.
  return source.split(emptyLineMarker).flatMap((piece, index) => {
    const blocks = isBlankText(piece) ? [] : readPiece(piece, context);
    return index === 0 ? blocks : [emptyParagraph(), ...blocks];
  });
}

/**
 * The piece is parsed alone, so its nodes count their offsets from its own start and need a
 * context whose text is the piece. The other members of `aside` are copied along, so words still
 * lead to the same links and blocks. A piece holds no marker any more, which ends the recursion
 * through `readFlow`.
 */
function readPiece(piece: string, context: MarkdownContext): BlockNode[] {
  const tree = readMarkdownTree(piece);
  const inner = new MarkdownContext(context.schema, { ...context.aside, text: piece }, tree);
  inner.noteReferences(tree);
  return tree.children.flatMap((child) => readFlow(child, inner));
}

function readFlow(node: RootContent, context: MarkdownContext): BlockNode[] {
  switch (node.type) {
    case 'paragraph':
    case 'heading': {
      const { start, end } = node.position ?? {};
      // The raw source is needed because the parsed children no longer show where a line began. A
      // node without a position gives an empty string, and neither marker check applies.
      const source = context.aside.text.slice(start?.offset ?? 0, end?.offset ?? 0);
      if (source === emptyLineMarker) return [emptyParagraph()];
      // A marker line followed by `**b**` is one paragraph to the parser and is split into an
      // empty paragraph and a bold one. A heading with "#" stays whole, and `readOne` drops the
      // marker from its text.
      if (source.includes(emptyLineMarker) && !source.startsWith('#')) return splitAtMarkers(source, context);
      const content = readInline(node.children, [], context);
      if (node.type === 'paragraph') return [withContent({ type: 'paragraph' }, content)];
      return [withContent({ type: 'heading', attrs: { level: node.depth } }, content)];
    }
    case 'blockquote':
      return [{ type: 'blockquote', content: readContainer(node.children, context, false) }];
    case 'list':
      return [readList(node, context)];
    case 'table':
      return [readTable(node, context)];
    // A `pelm` fence inside a list or quote ends up here as well, since only the loop in
    // `readMarkdown` looks up blocks; it becomes a code block with its original body restored.
    case 'code': {
      const attrs = {
        language: context.aside.restore(node.lang || 'plaintext'),
        body: context.aside.restore(node.value),
        ...(node.meta ? { meta: context.aside.restore(node.meta) } : {}),
      };
      return [{ type: 'codeBlock', attrs }];
    }
    case 'thematicBreak':
      return [{ type: 'horizontalRule' }];
    case 'definition':
      // Links already hold the address of a definition that is used. An unused one would
      // disappear, so its source is kept as a paragraph.
      return context.isUsed(node) ? [] : sourceParagraph(context.sourceOf(node), context);
    case 'html':
      // The parser leaves HTML unread, so a file link within it is still a word at this point.
      return sourceParagraph(context.aside.restore(node.value), context);
    default:
      return sourceParagraph(context.sourceOf(node), context);
  }
}

/** One separator is expected between two blocks; every further blank line is an empty paragraph. */
function emptyLinesBetween(gap: string): BlockNode[] {
  // Two line breaks are the plain separator: a gap of four gives two empty paragraphs, a gap of
  // two or fewer none.
  const breaks = gap.split('\n').length - 1;
  return Array.from({ length: Math.max(0, breaks - 2) }, emptyParagraph);
}

export interface MarkdownPiece {
  aside: SetAside;
  /** Whether something of the document stands before the piece, so that its first blank lines count. */
  follows: boolean;
}

/**
 * Turns markdown into top-level nodes. `readBlockAt` gives the nodes of a `pelm` block. Nothing is returned when the
 * markdown parser doesn't see every block as one of the top level.
 */
export function readMarkdown(
  { aside, follows }: MarkdownPiece,
  schema: DocumentSchema,
  blockCount = 0,
  readBlockAt: (index: number) => BlockNode[] = () => [],
): BlockNode[] | undefined {
  // Blank text is settled without the parser. At the start of a document it stands for nothing;
  // after something else, three line breaks are one empty paragraph.
  if (isBlankText(aside.text)) return follows ? emptyLinesBetween(aside.text) : [];
  const [before = '', after = '', ...others] = aside.text.split(emptyLineMarker);
  // `before` differs from the text only if a marker was found, and empty `others` means there was
  // just one. Blank lines on both sides are then counted apart from the marker's own paragraph.
  if (aside.text !== before && others.length === 0 && isBlankText(before + after)) {
    return [...(follows ? emptyLinesBetween(before) : []), emptyParagraph(), ...emptyLinesBetween(after)];
  }
  const tree: Nodes = readMarkdownTree(aside.text);
  const context = new MarkdownContext(schema, aside, tree);
  context.noteReferences(tree);
  const result: BlockNode[] = [];
  let seen = 0;
  let end = 0;
  for (const node of tree.children) {
    const start = node.position?.start.offset ?? end;
    // `end` stays 0 until the first node is read, so the gap before that node counts only when
    // something precedes the piece.
    if (end > 0 || follows) result.push(...emptyLinesBetween(aside.text.slice(end, start)));
    // The language alone proves nothing: the code must also be exactly a block's word, otherwise
    // `index` is undefined and the fence is read as ordinary code.
    const index = node.type === 'code' && node.lang === 'pelm' ? aside.blockIndex(node.value) : undefined;
    if (index === undefined) result.push(...readFlow(node, context));
    else {
      seen += 1;
      result.push(...readBlockAt(index));
    }
    end = node.position?.end.offset ?? start;
  }
  // A block inside an HTML comment or a list item is not met by the loop. With one of two blocks
  // seen, the caller gets undefined instead of a partial result.
  if (seen !== blockCount) return undefined;
  return [...result, ...emptyLinesBetween(aside.text.slice(end))];
}
