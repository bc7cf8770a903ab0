import { Extension } from '@tiptap/core';
import { Plugin, PluginKey } from '@tiptap/pm/state';
import { dropTargetAt } from '../handle/blockPlaces';
import { BlockGap, cursorBetween } from './BlockGap';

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
            const { nodeBefore, nodeAfter } = doc.resolve(pos);
            const isAtTable = [nodeBefore, nodeAfter].some((node) => node?.type.spec.content === 'table');
            const isIgnored = isAtTable || cursorBetween(doc, pos) instanceof BlockGap;
            if (isIgnored) event.preventDefault();
            return isIgnored;
          },
        },
      },
    }),
  ],
});
