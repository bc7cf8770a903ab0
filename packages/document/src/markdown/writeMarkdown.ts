/*
 * Writes editor nodes as markdown text: `writeNode` builds the syntax tree and `toMarkdown` prints
 * it. The handlers here wrap the default ones and adjust their output for list items, empty
 * headings and empty code, and add a form for file links.
 */
import type { BlockNode } from '@pelmor/contract';
import type { Code, Heading, List, ListItem, Nodes, Parents } from 'mdast';
import { gfmAutolinkLiteralToMarkdown } from 'mdast-util-gfm-autolink-literal';
import { gfmFootnoteToMarkdown } from 'mdast-util-gfm-footnote';
import { gfmStrikethroughToMarkdown } from 'mdast-util-gfm-strikethrough';
import { gfmTableToMarkdown } from 'mdast-util-gfm-table';
import { defaultHandlers, type Info, type Options, type State, toMarkdown } from 'mdast-util-to-markdown';
import { writeNode } from './writeTree';

/** Numbers stand right-aligned. */
function listItem(node: ListItem, parent: Parents | undefined, state: State, info: Info): string {
  const value = defaultHandlers.listItem(node, parent, state, info);
  if (parent?.type !== 'list' || !parent.ordered) return value;
  const { start, children } = parent as List;
  const digits = (index: number) => String((start ?? 1) + index).length;
  // In a list from 1 to 10 the last number has two digits and the first has one, so the first item
  // is moved by one blank.
  const missing = digits(children.length - 1) - digits(children.indexOf(node));
  // Four blanks would make a line of code of the item.
  if (missing === 0 || missing > 3) return value;
  // Every line of the item that isn't empty moves, so nested content stays aligned with its
  // number.
  return value.replace(/^(?=.)/gm, ' '.repeat(missing));
}

function heading(node: Heading, parent: Parents | undefined, state: State, info: Info): string {
  const value = defaultHandlers.heading(node, parent, state, info);
  // A heading without content comes out as "##" and is returned as "## ".
  return /^#+$/.test(value) ? `${value} ` : value;
}

function code(node: Code, parent: Parents | undefined, state: State, info: Info): string {
  const value = defaultHandlers.code(node, parent, state, info);
  // Only the first line break is doubled, the one after the opening fence, so an empty block gets
  // one blank line between its fences.
  return node.value ? value : value.replace('\n', '\n\n');
}

/**
 * The form must match what the `fileLink` pattern in `setAside` reads; a missing path or name
 * leaves its place empty, but the bars stay.
 */
function fileLink(node: { filePath?: unknown; filename?: unknown; isExternal?: unknown }): string {
  return `{{fileLink|${node.filePath ?? ''}|${node.filename ?? ''}|${Boolean(node.isExternal)}}}`;
}
// The writer asks for a node's first character when it decides what to escape in the text before
// it.
fileLink.peek = () => '{';

/**
 * `incrementListMarker` has to stay on: `listItem` computes the width of a number from the start
 * plus the item's index.
 */
const options: Options = {
  bullet: '*',
  emphasis: '*',
  fences: true,
  incrementListMarker: true,
  listItemIndent: 'one',
  rule: '-',
  strong: '*',
  handlers: { code, heading, listItem, fileLink } as Options['handlers'],
  extensions: [
    gfmAutolinkLiteralToMarkdown(),
    gfmFootnoteToMarkdown(),
    gfmStrikethroughToMarkdown(),
    gfmTableToMarkdown({ tablePipeAlign: false }),
  ],
};

/** Writes nodes as markdown, without a line break at the end; throws `NotMarkdown` for one that has no such form. */
export function writeMarkdown(nodes: readonly BlockNode[]): string {
  const tree: Nodes = { type: 'root', children: nodes.map(writeNode) };
  return toMarkdown(tree, options).replace(/\n$/, '');
}
