import { Extension } from '@tiptap/core';
import { NodeSelection, Plugin, PluginKey, Selection } from '@tiptap/pm/state';
import { dropTargetAt } from '../handle/blockPlaces';
import { isInLiteralBlock } from './findAncestor';

/** Beside a block, the browser would put the cursor into a table's frame, or into the method of another request. */
export const preventTableGapClicks = Extension.create({
  name: 'preventTableGapClicks',
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('preventTableGapClicks'),
      props: {
        handleDOMEvents: {
          mousedown(view, event) {
            if (event.target !== view.dom) return false;
            const { doc } = view.state;
            const { pos } = dropTargetAt(view, event.clientY);
            const $pos = doc.resolve(pos);
            const { nodeBefore, nodeAfter } = $pos;
            const isAtTable = [nodeBefore, nodeAfter].some((node) => node?.type.spec.content === 'table');
            const isAtText = [1, -1].some((direction) => {
              const found = Selection.findFrom($pos, direction);
              return found && !(found instanceof NodeSelection) && !isInLiteralBlock(found.$from);
            });
            const isIgnored = isAtTable || !isAtText;
            if (isIgnored) event.preventDefault();
            return isIgnored;
          },
        },
      },
    }),
  ],
});
