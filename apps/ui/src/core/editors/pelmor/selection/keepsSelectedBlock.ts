import { NodeSelection, Plugin, Selection } from '@tiptap/pm/state';

const CLICK_MS = 100;

/**
 * The browser can't hold the selection of a block between two others without text. At the next key it puts the cursor at the
 * start of the document, where that key would write or delete.
 */
export function keepsSelectedBlock(): Plugin {
  let clicked = -CLICK_MS;
  const noteEvent = (_view: unknown, { type }: Event) => {
    clicked = type === 'keydown' ? -CLICK_MS : performance.now();
  };
  return new Plugin({
    props: {
      handleDOMEvents: { pointerdown: noteEvent, pointerup: noteEvent, keydown: noteEvent },
      adjustSelectionFromDOM({ state: { doc, selection } }, found) {
        const isBlock = selection instanceof NodeSelection && selection.$from.depth === 0;
        const isReset = isBlock && found.eq(Selection.near(doc.resolve(0)));
        return isReset && performance.now() - clicked > CLICK_MS ? selection : found;
      },
    },
  });
}
