import { NodeSelection, Plugin, Selection } from '@tiptap/pm/state';

const MOVE_MS = 100;

/**
 * The browser can't hold the selection of a block between two others without text. At the next key it puts the cursor at the
 * start of the document, where that key would write or delete.
 */
export function keepsSelectedBlock(): Plugin {
  let moved = -MOVE_MS;
  const noteMove = () => {
    moved = performance.now();
  };
  const noteKey = (_view: unknown, { key }: KeyboardEvent) => {
    moved = /^(Arrow|Page|Home|End)/.test(key) ? performance.now() : -MOVE_MS;
  };
  return new Plugin({
    props: {
      handleDOMEvents: { pointerdown: noteMove, pointerup: noteMove, keydown: noteKey },
      adjustSelectionFromDOM({ state: { doc, selection } }, found) {
        const isBlock = selection instanceof NodeSelection && selection.$from.depth === 0;
        const isReset = isBlock && found.eq(Selection.near(doc.resolve(0)));
        return isReset && performance.now() - moved > MOVE_MS ? selection : found;
      },
    },
  });
}
