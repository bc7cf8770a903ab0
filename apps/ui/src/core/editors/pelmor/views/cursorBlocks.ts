import { Extension } from '@tiptap/core';
import type { ResolvedPos } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import { fieldOf } from '../fields/fieldCursor';
import { cursorPos, sectionAt } from '../sections/sections';
import { BlockGap } from '../selection/BlockGap';

const key = new PluginKey<DecorationSet>('cursorBlocks');

function decorate({ doc, selection }: EditorState): DecorationSet {
  const { $from, $to } = selection;
  const indexOf = ($pos: ResolvedPos) => Math.min($pos.index(0), doc.childCount - 1);
  const [first, last] = [indexOf($from), indexOf($to)];
  const near = new Set([first - 1, first, first + 1, last - 1, last, last + 1]);
  const decorations = [...near].flatMap((index) => {
    const block = doc.maybeChild(index);
    if (!block) return [];
    const pos = $from.posAtIndex(index, 0);
    const hasCursor = index === first && !(selection instanceof BlockGap);
    const names = hasCursor ? 'is-near-cursor has-cursor' : 'is-near-cursor';
    return Decoration.node(pos, pos + block.nodeSize, { class: names });
  });
  // For the Run button that Mod+Enter stands for.
  const request = sectionAt(doc, cursorPos(selection)).blocks.find(({ node }) => fieldOf(node.firstChild));
  if (request) {
    const { pos, node } = request;
    decorations.push(Decoration.node(pos, pos + node.nodeSize, { class: 'in-cursor-section' }));
  }
  return DecorationSet.create(doc, decorations);
}

/**
 * The browser lays out only the blocks that show (`content-visibility`). Those at the selection's ends and beside them
 * are exempt: a letter typed right after a jump would land in another block.
 */
export const cursorBlocks = Extension.create({
  name: 'cursorBlocks',
  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: {
        init: (_config, state) => decorate(state),
        apply: ({ docChanged, selectionSet }, decorations, _before, state) =>
          docChanged || selectionSet ? decorate(state) : decorations,
      },
      props: { decorations: (state) => key.getState(state) },
    }),
  ],
});
