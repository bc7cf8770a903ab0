import type { BlockNode } from '@pelmor/contract';
import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import { buildNode } from '../../editors/pelmor/schema/buildDocument';
import { diffWords } from './diffWords';

const TINTS = {
  removed: 'bg-vcs-removed/30',
  added: 'bg-vcs-added/30',
  current: 'bg-vcs-added/30',
  incoming: 'bg-vcs-modified/30',
};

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

/** The ranges of a document whose words the other version lacks. */
export function findOwnWords(doc: Node, other: Node, side: HighlightSide): { from: number; to: number }[] {
  const { text, segments } = flatten(doc);
  const otherText = flatten(other).text;
  const isOlder = side === 'removed' || side === 'current';
  let end = 0;
  return (isOlder ? diffWords(text, otherText) : diffWords(otherText, text)).flatMap(
    ({ value, added, removed }) => {
      if (isOlder ? added : removed) return [];
      const begin = end;
      end += value.length;
      if (!(added || removed) || !value.trim()) return [];
      return segments
        .filter(({ start, length }) => start < end && start + length > begin)
        .map(({ start, position, length }) => ({
          from: position + Math.max(0, begin - start),
          to: position + Math.min(length, end - start),
        }));
    },
  );
}

/** For a read-only preview: highlights the words that the blocks `compareTo` lack. */
export function createWordDiffExtension(compareTo: BlockNode[], side: HighlightSide): Extension {
  const highlight = (doc: Node): DecorationSet => {
    try {
      const other = buildNode({ type: 'doc', content: compareTo }, doc.type.schema);
      const attributes = { class: `word-diff rounded-xs ${TINTS[side]}` };
      return DecorationSet.create(
        doc,
        findOwnWords(doc, other, side).map(({ from, to }) => Decoration.inline(from, to, attributes)),
      );
    } catch {
      // The blocks still show.
      return DecorationSet.empty;
    }
  };
  return Extension.create({
    name: 'pelmWordDiff',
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
