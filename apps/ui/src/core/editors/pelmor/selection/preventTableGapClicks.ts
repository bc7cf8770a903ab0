import { Extension } from '@tiptap/core';
import { Plugin, PluginKey } from '@tiptap/pm/state';

/** The browser would put the cursor into the table's frame, where nothing can be typed. */
export const preventTableGapClicks = Extension.create({
  name: 'preventTableGapClicks',
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('preventTableGapClicks'),
      props: {
        handleDOMEvents: {
          mousedown(view, event) {
            const found =
              event.target === view.dom && view.posAtCoords({ left: event.clientX, top: event.clientY });
            if (!found) return false;
            const { nodeBefore, nodeAfter } = view.state.doc.resolve(found.pos);
            const isAtTable = [nodeBefore, nodeAfter].some((node) => node?.type.spec.content === 'table');
            if (isAtTable) event.preventDefault();
            return isAtTable;
          },
        },
      },
    }),
  ],
});
