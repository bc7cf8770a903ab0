import type { Root } from 'mdast';
import { fromMarkdown } from 'mdast-util-from-markdown';
import { gfmAutolinkLiteralFromMarkdown } from 'mdast-util-gfm-autolink-literal';
import { gfmFootnoteFromMarkdown } from 'mdast-util-gfm-footnote';
import { gfmStrikethroughFromMarkdown } from 'mdast-util-gfm-strikethrough';
import { gfmTableFromMarkdown } from 'mdast-util-gfm-table';
import { gfmAutolinkLiteral } from 'micromark-extension-gfm-autolink-literal';
import { gfmFootnote } from 'micromark-extension-gfm-footnote';
import { gfmStrikethrough } from 'micromark-extension-gfm-strikethrough';
import { gfmTable } from 'micromark-extension-gfm-table';
import { findOverloadedPassages } from './overloadedPassages';
import { readTaskBoxes } from './taskBoxes';

// Task boxes are left out: the editor shows and keeps "[x]" as text.
const extensions = [gfmAutolinkLiteral(), gfmFootnote(), gfmStrikethrough(), gfmTable()];
const mdastExtensions = [
  gfmAutolinkLiteralFromMarkdown(),
  gfmFootnoteFromMarkdown(),
  gfmStrikethroughFromMarkdown(),
  gfmTableFromMarkdown(),
];

const inlineConstructs = [
  'attention',
  'autolink',
  'codeText',
  'gfmFootnoteCall',
  'gfmPotentialFootnoteCall',
  'htmlText',
  'labelEnd',
  'labelStartImage',
  'labelStartLink',
];

const readBlocks = (text: string): Root =>
  fromMarkdown(text, {
    extensions: [gfmFootnote(), gfmTable(), { disable: { null: inlineConstructs } }],
    mdastExtensions: [gfmFootnoteFromMarkdown(), gfmTableFromMarkdown()],
  });

/**
 * Reads markdown (CommonMark with GitHub's tables, strikethrough, footnotes and bare links) into a syntax tree. A
 * passage that would take too long comes as an `html` node, which is kept as it stands.
 */
export function readMarkdownTree(text: string): Root {
  const passages = new Map<number | undefined, string>();
  let readable = '';
  for (const { from, to } of findOverloadedPassages(text, readBlocks)) {
    passages.set(from, text.slice(from, to));
    // A heading joins nothing around it; being as long as the passage, it leaves all positions as they are.
    readable += text.slice(readable.length, from) + '# '.padEnd(to - from, 'x');
  }
  const tree = fromMarkdown(readable + text.slice(readable.length), { extensions, mdastExtensions });
  tree.children = tree.children.map((node) => {
    const value = passages.get(node.position?.start.offset);
    return value === undefined ? node : { type: 'html', value, position: node.position };
  });
  readTaskBoxes(tree, text);
  return tree;
}
