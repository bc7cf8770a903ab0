import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';

const PROSE_AROUND_TABLES = new Set(['blockquote', 'bulletList', 'orderedList', 'table']);

/** The rows of a block are saved as plain texts, so the editor must not show bold or links there that a save drops. */
export const plainCells = Extension.create({
  name: 'plainCells',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, { tr, doc, selection }) {
        if (!transactions.some(({ docChanged }) => docChanged)) return null;
        doc.nodesBetween(selection.from, selection.to, (block, pos) => {
          if (PROSE_AROUND_TABLES.has(block.type.name)) return false;
          block.forEach((child, offset) => {
            if (child.type.name === 'table')
              tr.removeMark(pos + 1 + offset, pos + 1 + offset + child.nodeSize);
          });
          return false;
        });
        return tr.docChanged ? tr : null;
      },
    }),
  ],
});
