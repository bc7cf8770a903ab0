import { Decoration as CodeDecoration, EditorView as CodeView } from '@codemirror/view';
import type { BlockNode } from '@pelmor/contract';
import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import { isCodeEditorBlock, previewCodeExtensions } from '../../editors/pelmor/code/codeEditors';
import { buildNode } from '../../editors/pelmor/schema/buildDocument';
import { diffWords } from './diffWords';

const TINTS = {
  removed: 'bg-vcs-removed/30',
  added: 'bg-vcs-added/30',
  current: 'bg-vcs-added/30',
  incoming: 'bg-vcs-modified/30',
};

/** On these grounds, the colours of syntax and variables could hardly be read. */
const PLAIN_TEXT = 'text-fg-primary! [&_*]:text-fg-primary!';

export type HighlightSide = keyof typeof TINTS;

/** One text for a document, with a line break between blocks and cells. */
function flatten(doc: Node) {
  const segments: { start: number; position: number; length: number }[] = [];
  let text = '';
  let lastParent: Node | null = null;
  doc.descendants((node, position, parent) => {
    if (!node.text) return;
    if (lastParent && parent !== lastParent) text += '\n';
    lastParent = parent;
    segments.push({ start: text.length, position, length: node.text.length });
    text += node.text;
  });
  return { text, segments };
}

interface Range {
  from: number;
  to: number;
}

/** The stretches of a text that the other version lacks. */
function findOwnText(text: string, otherText: string, side: HighlightSide): Range[] {
  const isOlder = side === 'removed' || side === 'current';
  let to = 0;
  return (isOlder ? diffWords(text, otherText) : diffWords(otherText, text)).flatMap(
    ({ value, added, removed }) => {
      if (isOlder ? added : removed) return [];
      to += value.length;
      return (added || removed) && value.trim() ? { from: to - value.length, to } : [];
    },
  );
}

/** The ranges of a document whose words the other version lacks. */
export function findOwnWords(doc: Node, other: Node, side: HighlightSide): Range[] {
  const { text, segments } = flatten(doc);
  return findOwnText(text, flatten(other).text, side).flatMap(({ from, to }) =>
    segments
      .filter(({ start, length }) => start < to && start + length > from)
      .map(({ start, position, length }) => ({
        from: position + Math.max(0, from - start),
        to: position + Math.min(length, to - start),
      })),
  );
}

/** The same for a body or a script, whose text is an attribute of its block. */
function findOwnCode(block: Node, other: Node, side: HighlightSide): Range[] {
  let partner: Node | undefined;
  other.descendants((node) => {
    if (node.type === block.type && isCodeEditorBlock(node)) partner ??= node;
  });
  return partner && isCodeEditorBlock(block) ? findOwnText(block.attrs.body, partner.attrs.body, side) : [];
}

/** For a read-only preview: highlights the words that the blocks `compareTo` lack. */
export function createWordDiffExtension(compareTo: BlockNode[], side: HighlightSide): Extension {
  const attributes = { class: `word-diff rounded-xs ${PLAIN_TEXT} ${TINTS[side]}` };
  const rangesOf = (node: Node, find: typeof findOwnWords): Range[] => {
    try {
      return find(node, buildNode({ type: 'doc', content: compareTo }, node.type.schema), side);
    } catch {
      // The blocks still show.
      return [];
    }
  };
  const highlight = (doc: Node) =>
    DecorationSet.create(
      doc,
      rangesOf(doc, findOwnWords).map(({ from, to }) => Decoration.inline(from, to, attributes)),
    );
  const highlightCode = (block: Node) => {
    const mark = CodeDecoration.mark(attributes);
    const marks = rangesOf(block, findOwnCode).map(({ from, to }) => mark.range(from, to));
    return CodeView.decorations.of(CodeDecoration.set(marks));
  };
  return Extension.create({
    name: 'pelmWordDiff',
    onBeforeCreate() {
      previewCodeExtensions.set(this.editor, highlightCode);
    },
    addProseMirrorPlugins: () => [
      new Plugin<DecorationSet>({
        state: {
          init: (_config, { doc }) => highlight(doc),
          apply: ({ docChanged, doc }, before) => (docChanged ? highlight(doc) : before),
        },
        props: {
          decorations(state) {
            return this.getState(state);
          },
        },
      }),
    ],
  });
}
