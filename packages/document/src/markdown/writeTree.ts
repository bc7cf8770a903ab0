/*
 * Converts editor nodes into markdown's syntax tree, the way back from `readFlow` and
 * `readInline`. `writeNode` recurses through the blocks and gives inline content to `writeInline`,
 * where `nest` turns flat nodes with lists of marks into nested ones. Text that must reach the
 * output without escapes, such as source text and the empty line marker, travels as an html node.
 * `NotMarkdown` is not caught here, so a single unsupported leaf rejects the whole tree it lies
 * in.
 */
import type { BlockNode, DocumentMark } from '@pelmor/contract';
import type { BlockContent, ListItem, PhrasingContent, Table } from 'mdast';
import { emptyLineMarker } from '../blocks/readBlock';
import { hasTooManyDelimiters } from './overloadedPassages';
import { writeTaskBox } from './taskBoxes';

/** Thrown for a node that markdown has no form for; it is written as a `pelm` block instead. */
export class NotMarkdown extends Error {}

/**
 * Holds the marks that enclose other nodes. Code and source are missing on purpose of form: they
 * change the leaf itself, and `leaf` handles them.
 */
const wrappers: Readonly<Record<string, (children: PhrasingContent[], mark: DocumentMark) => unknown>> = {
  link: (children, { attrs }) => ({
    type: 'link',
    url: String(attrs?.href ?? ''),
    title: attrs?.title ?? null,
    children,
  }),
  bold: (children) => ({ type: 'strong', children }),
  italic: (children) => ({ type: 'emphasis', children }),
  strike: (children) => ({ type: 'delete', children }),
};

function leaf(node: BlockNode): PhrasingContent {
  const has = (type: string) => node.marks?.some((mark) => mark.type === type);
  const text = node.text ?? '';
  switch (node.type) {
    case 'text':
      // Source is tested before code, because an html node is printed as it stands while other
      // text gets escaped.
      if (has('source')) return { type: 'html', value: text };
      return has('code') ? { type: 'inlineCode', value: text } : { type: 'text', value: text };
    case 'hardBreak':
      return { type: 'break' };
    case 'image': {
      const { src, alt, title } = node.attrs ?? {};
      return {
        type: 'image',
        url: String(src ?? ''),
        alt: String(alt ?? ''),
        title: title ? String(title) : null,
      };
    }
    case 'fileLink':
      // The attributes are laid on the node itself, where the `fileLink` handler of the writer
      // reads them.
      return { type: 'fileLink', ...node.attrs } as unknown as PhrasingContent;
    default:
      throw new NotMarkdown(node.type);
  }
}

/**
 * The address counts for links, so two neighbouring links to different places stay two. For marks
 * without an address both sides are undefined and the type decides.
 */
function isSame(one: DocumentMark, other: DocumentMark): boolean {
  return one.type === other.type && one.attrs?.href === other.attrs?.href;
}

/** How many nodes from here on carry the mark; a line break between two of them is part of the run. */
function runLength(nodes: readonly BlockNode[], mark: DocumentMark): number {
  let length = 0;
  for (const [index, node] of nodes.entries()) {
    // The length moves only at a node with the mark: bold, break, bold gives 3, but bold, break,
    // plain gives 1 and leaves the break outside.
    if (node.marks?.some((other) => isSame(other, mark))) length = index + 1;
    else if (node.type !== 'hardBreak') break;
  }
  return length;
}

/** Nests marks, the one that reaches furthest outside, so that few delimiters stand next to each other. */
function nest(nodes: readonly BlockNode[], applied: readonly DocumentMark[]): PhrasingContent[] {
  const result: PhrasingContent[] = [];
  let at = 0;
  while (at < nodes.length) {
    const rest = nodes.slice(at);
    const first = rest[0] as BlockNode;
    // Marks that an outer call has already opened are left out, so each recursion has fewer to
    // open and comes to an end at the leaves.
    const open = (first.marks ?? []).filter(
      (mark) => mark.type in wrappers && !applied.some((other) => isSame(other, mark)),
    );
    const runs = open.map((mark) => ({ mark, length: runLength(rest, mark) }));
    // On equal lengths the earlier mark wins. For "a" in bold and "b" in bold and italic, bold
    // reaches over two nodes and encloses both; italic is then opened around "b" alone.
    const widest = runs.reduce<(typeof runs)[number] | undefined>(
      (best, run) => (best && best.length >= run.length ? best : run),
      undefined,
    );
    if (widest) {
      const children = nest(rest.slice(0, widest.length), [...applied, widest.mark]);
      result.push(wrappers[widest.mark.type]?.(children, widest.mark) as PhrasingContent);
    } else result.push(leaf(first));
    // A run includes at least the first node, which carries the mark, so the loop always advances.
    at += widest?.length ?? 1;
  }
  return result;
}

function writeInline(content: readonly BlockNode[] = []): PhrasingContent[] {
  // The texts are joined before the check, since delimiters from neighbouring nodes end up in the
  // same passage.
  if (hasTooManyDelimiters(content.map(({ text }) => text ?? '').join(''))) throw new NotMarkdown('text');
  // A hard break has no form at the end of a block in markdown, so trailing ones are cut. With
  // nothing but breaks the index is -1 and the slice is empty.
  const lastText = content.findLastIndex((node) => node.type !== 'hardBreak');
  return nest(content.slice(0, lastText + 1), []);
}

function isEmptyParagraph(node: BlockNode | undefined): boolean {
  return node?.type === 'paragraph' && (node.content ?? []).length === 0;
}

function writeItem(item: BlockNode, spread: boolean): ListItem {
  const blocks = item.content ?? [];
  // The editor wants a paragraph first in an item; markdown doesn't.
  const content = blocks.length > 1 && isEmptyParagraph(blocks[0]) ? blocks.slice(1) : blocks;
  const children = content.map(writeNode);
  // `writeTaskBox` changes the children in place, so it has to run after the paragraph has been
  // converted.
  if (children[0]?.type === 'paragraph') writeTaskBox(children[0]);
  return { type: 'listItem', spread, children };
}

function writeTable(table: BlockNode): Table {
  const rows = table.content ?? [];
  const cells = rows.flatMap((row) => row.content ?? []);
  // A markdown cell is one line of inline content. A cell with two paragraphs, a list or no
  // content at all rejects the table before any row is built.
  if (cells.some((cell) => cell.content?.length !== 1 || cell.content[0]?.type !== 'paragraph')) {
    throw new NotMarkdown('table');
  }
  return {
    type: 'table',
    align: (rows[0]?.content ?? []).map((cell) => (cell.attrs?.align as 'left' | undefined) ?? null),
    children: rows.map((row) => ({
      type: 'tableRow',
      children: (row.content ?? []).map((cell) => ({
        type: 'tableCell',
        children: writeInline(cell.content?.[0]?.content),
      })),
    })),
  };
}

interface SourceText {
  text: string;
  isBlock: boolean;
  isPassage: boolean;
}

/** The source text of a paragraph that holds nothing else. */
export function sourceOfParagraph(node: BlockNode): SourceText | undefined {
  // Both the child and its mark must be the only ones: source text that is also bold, or stands
  // beside other text, is treated as an ordinary paragraph.
  const only = node.type === 'paragraph' && node.content?.length === 1 ? node.content[0] : undefined;
  const mark = only?.marks?.length === 1 ? only.marks[0] : undefined;
  if (mark?.type !== 'source') return undefined;
  const { isBlock, isPassage } = mark.attrs ?? {};
  return { text: only?.text ?? '', isBlock: Boolean(isBlock), isPassage: Boolean(isPassage) };
}

/** Turns an editor node into markdown's syntax tree. */
export function writeNode(node: BlockNode): BlockContent {
  const { attrs = {}, content = [] } = node;
  switch (node.type) {
    case 'paragraph': {
      const source = sourceOfParagraph(node);
      // Text from a block or a passage must not be printed as bare markdown, so this test comes
      // before the html form for other source text.
      if (source?.isBlock || source?.isPassage) throw new NotMarkdown('paragraph');
      if (source) return { type: 'html', value: source.text };
      if (isEmptyParagraph(node)) return { type: 'html', value: emptyLineMarker };
      return { type: 'paragraph', children: writeInline(content) };
    }
    case 'heading':
      return {
        type: 'heading',
        depth: Number(attrs.level ?? 1) as 1,
        children: writeInline(content),
      };
    case 'blockquote':
      return { type: 'blockquote', children: content.map(writeNode) };
    case 'bulletList':
    case 'orderedList': {
      // A list without the attribute counts as loose. `readList` leaves it out for a single item
      // with a single block, where the choice makes no difference between blocks.
      const spread = !attrs.tight;
      return {
        type: 'list',
        ordered: node.type === 'orderedList',
        start: node.type === 'orderedList' ? Number(attrs.start ?? 1) : null,
        spread,
        children: content.map((item) => writeItem(item, spread)),
      };
    }
    case 'codeBlock': {
      // An empty `body` falls through to the text of the children as well, because the test is for
      // a truthy value and not for a missing one.
      const body = String(attrs.body || content.map((child) => child.text ?? '').join(''));
      return {
        type: 'code',
        lang: String(attrs.language || 'plaintext'),
        meta: attrs.meta ? String(attrs.meta) : null,
        value: body,
      };
    }
    case 'horizontalRule':
      return { type: 'thematicBreak' };
    case 'table':
      return writeTable(node);
    default:
      throw new NotMarkdown(node.type);
  }
}
