import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, PluginKey } from '@tiptap/pm/state';
import { Decoration } from '@tiptap/pm/view';
import { getBlockNotice } from '../../../../plugins/blockRegistries';
import { sectionAt } from '../sections/sections';
import { blockDecorations } from '../views/blockDecorations';

/** Each notice may look at the whole section, so its blocks take the square of their number. */
const MOST_BLOCKS = 500;

function decorate(block: Node, pos: number, { doc }: EditorState): Decoration[] {
  const { blocks } = sectionAt(doc, pos);
  if (blocks.length > MOST_BLOCKS) return [];
  const notice = getBlockNotice(
    block,
    blocks.map(({ node }) => node),
  );
  return notice ? [Decoration.node(pos, pos + block.nodeSize, {}, { notice })] : [];
}

/** Asks plugins what is wrong with their blocks. `blockView` shows the answer. */
export const blockNotices = Extension.create({
  name: 'blockNotices',
  addProseMirrorPlugins: () => [
    blockDecorations({
      key: new PluginKey('blockNotices'),
      decorate,
      // A new or deleted separator changes the section before it, too.
      widen: ({ from, to }, doc) => ({ from: sectionAt(doc, from - 1).from, to: sectionAt(doc, to).to }),
    }),
  ],
});
