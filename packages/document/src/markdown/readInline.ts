/*
 * Turns mdast inline nodes into a flat list of editor nodes, with marks gathered on the way down.
 * `readInline` hands each child to `readOne`, which calls back into `readInline` for bold, italic,
 * strike and links with one more mark in the list, and makes leaves of text, code, images and
 * breaks. What has no form in the schema falls back to its own source text. Strings taken from the
 * nodes may hold words that stand for set-aside text, so addresses, titles, alternative texts and
 * inline code go through `restore` first.
 */
import type { BlockNode, DocumentMark } from '@pelmor/contract';
import type { Image, ImageReference, Link, LinkReference, PhrasingContent } from 'mdast';
import { emptyLineMarker } from '../blocks/readBlock';
import type { MarkdownContext } from './MarkdownContext';

/**
 * The keys are mdast node types, the values mark names of the schema; the cases in `readOne` that
 * index this map need an entry for each type.
 */
const markOf = { strong: 'bold', emphasis: 'italic', delete: 'strike' } as const;

/**
 * An empty text gives no node at all, which is how `readLink` notices that a link has nothing to
 * show.
 */
function textNode(text: string, marks: readonly DocumentMark[]): BlockNode[] {
  if (text === '') return [];
  return [{ type: 'text', ...(marks.length > 0 ? { marks: [...marks] } : {}), text }];
}

/** Adds a mark in the schema's order, so that the same text always has the same marks. */
function withMark(marks: readonly DocumentMark[], mark: DocumentMark, context: MarkdownContext) {
  // Of two nested marks of one type the outer one stays. A mark that the schema lacks is dropped,
  // but its text is still read.
  if (!context.hasMark(mark.type) || marks.some(({ type }) => type === mark.type)) return marks;
  const order = Object.keys(context.schema.marks);
  // `haveSameMarks` depends on this order: if the schema lists link before bold, `[**a**](b)` and
  // `**[a](b)**` both give link, then bold. The sort works on a new array, because the callers
  // share `marks` between siblings.
  return [...marks, mark].sort((one, other) => order.indexOf(one.type) - order.indexOf(other.type));
}

function readLink(node: Link | LinkReference, marks: readonly DocumentMark[], context: MarkdownContext) {
  // A link carries its own address; a reference borrows it from its definition. Without a
  // definition the brackets are ordinary text in markdown, so they get no source mark.
  const target = node.type === 'link' ? node : context.findDefinition(node.identifier);
  if (!target) return textNode(context.sourceOf(node), marks);
  const mark = {
    type: 'link',
    attrs: {
      href: context.aside.restore(target.url),
      target: '_blank',
      rel: 'noopener noreferrer nofollow',
      class: null,
      ...(target.title ? { title: context.aside.restore(target.title) } : {}),
    },
  };
  const content = readInline(node.children, withMark(marks, mark, context), context);
  // A link without a text would vanish.
  return content.length > 0 ? content : sourceText(context.sourceOf(node), marks, context);
}

function readImage(node: Image | ImageReference, marks: readonly DocumentMark[], context: MarkdownContext) {
  const target = node.type === 'image' ? node : context.findDefinition(node.identifier);
  // An alternative text is plain: links inside it would lose their addresses.
  const holdsLink = node.type === 'image' && (context.sourceOf(node).match(/\]\(/g)?.length ?? 0) > 1;
  if (!target || holdsLink || !context.schema.nodes.image)
    return sourceText(context.sourceOf(node), marks, context);
  const attrs = {
    src: context.aside.restore(target.url),
    alt: context.aside.restore(node.alt ?? ''),
    title: target.title ? context.aside.restore(target.title) : null,
  };
  return [{ type: 'image', attrs, ...(marks.length > 0 ? { marks: [...marks] } : {}) }];
}

/**
 * Without a source mark in the context the text keeps just the marks around it.
 */
function sourceText(text: string, marks: readonly DocumentMark[], context: MarkdownContext): BlockNode[] {
  const [mark] = context.sourceMark();
  return textNode(text, mark ? withMark(marks, mark, context) : marks);
}

function readOne(
  node: PhrasingContent,
  marks: readonly DocumentMark[],
  context: MarkdownContext,
): BlockNode[] {
  switch (node.type) {
    // Strings between file links become marked text, while the file link nodes pass through
    // without marks. A value that is nothing but a marker ends as an empty string and so gives no
    // node.
    case 'text':
      return (
        context.aside
          // A marker within a text, as in a table's row, stands for nothing.
          .splitFileLinks(node.value.replaceAll(emptyLineMarker, ''))
          .flatMap((part) => (typeof part === 'string' ? textNode(part, marks) : part))
      );
    case 'strong':
    case 'emphasis':
    case 'delete':
      return readInline(node.children, withMark(marks, { type: markOf[node.type] }, context), context);
    // A file link inside code has to show as it was typed, so its word is restored here rather
    // than split into a node.
    case 'inlineCode':
      return textNode(context.aside.restore(node.value), withMark(marks, { type: 'code' }, context));
    case 'link':
    case 'linkReference':
      return readLink(node, marks, context);
    case 'image':
    case 'imageReference':
      return readImage(node, marks, context);
    case 'break':
      return context.schema.nodes.hardBreak ? [{ type: 'hardBreak' }] : textNode('\n', marks);
    // The html nodes that `readTaskBoxes` puts in have no position in the source, so their value
    // is the only text to take.
    case 'html':
      return sourceText(node.position ? context.sourceOf(node) : node.value, marks, context);
    default:
      return sourceText(context.sourceOf(node), marks, context);
  }
}

/**
 * Compares as JSON, so the order of marks and attributes counts; a missing list equals an empty
 * one.
 */
function haveSameMarks(one: BlockNode, other: BlockNode): boolean {
  return JSON.stringify(one.marks ?? []) === JSON.stringify(other.marks ?? []);
}

/** Turns inline markdown into the editor's inline nodes. */
export function readInline(
  children: readonly PhrasingContent[],
  marks: readonly DocumentMark[],
  context: MarkdownContext,
): BlockNode[] {
  const result: BlockNode[] = [];
  for (const node of children.flatMap((child) => readOne(child, marks, context))) {
    const last = result.at(-1);
    // Joins neighbours across the borders of syntax nodes: "a" and "b" with equal marks become one
    // node "ab". Other types, such as two hard breaks in a row, stay separate.
    if (last?.type === 'text' && node.type === 'text' && haveSameMarks(last, node)) {
      result[result.length - 1] = { ...last, text: `${last.text}${node.text}` };
    } else result.push(node);
  }
  return result;
}
