import { type Editor, Extension } from '@tiptap/core';
import { NodeSelection, Plugin } from '@tiptap/pm/state';
import { BlockGap, selectPlaceOfDeleted } from './BlockGap';
import { cursorPlace } from './cursorPlace';
import { isInLiteralBlock, isProse } from './findAncestor';
import type { Direction } from './moveToNextStop';

/** The framework would delete the code beside a text at once, and go from an empty line into the request beside it. */
const selectNeighbour =
  (direction: Direction) =>
  ({ editor }: { editor: Editor }): boolean => {
    // It gives back the `# ` that has just made a heading.
    if (direction < 0 && editor.commands.undoInputRule()) return true;
    const { state, view } = editor;
    const { doc, tr, selection } = state;
    const { $from, empty } = selection;
    const { parent, parentOffset } = $from;
    if (selection instanceof NodeSelection && $from.depth === 0) {
      // From the other side, the next press would take a letter.
      tr.deleteSelection();
      view.dispatch(selectPlaceOfDeleted(tr, selection.from, direction < 0 ? 1 : -1).scrollIntoView());
      return true;
    }
    let { pos, depth } = $from;
    const isGap = selection instanceof BlockGap;
    // The framework would go on into the next cell or field, or from a last line to the block above it, and empty that.
    const staysInText = direction > 0 && parent.isTextblock && parent.childCount === 0;
    if (!isGap) {
      const edge = direction < 0 ? 0 : parent.content.size;
      if (!empty || !parent.isTextblock || parentOffset !== edge) return false;
      if (isInLiteralBlock($from)) return staysInText;
      const isLast = () => $from.indexAfter(depth - 1) === $from.node(depth - 1).childCount;
      while (direction > 0 && depth > 1 && isLast()) depth--;
      pos = direction < 0 ? $from.before() : $from.after(depth);
    }
    const { nodeBefore, nodeAfter } = doc.resolve(pos);
    const node = direction < 0 ? nodeBefore : nodeAfter;
    if (!node) return staysInText;
    const start = direction < 0 ? pos - node.nodeSize : pos;
    if (!isGap && isProse(doc, start)) return false;
    const selected = tr.setSelection(NodeSelection.create(doc, start)).setMeta('isUnseen', true);
    view.dispatch(selected.scrollIntoView());
    // In one step with the selection, the framework would draw the block anew, and its code would take the focus.
    if ($from.depth === 1 && parent.childCount === 0)
      view.dispatch(view.state.tr.delete($from.before(), $from.after()));
    return true;
  };

const PAUSE_MS = 500;

/**
 * Nobody has seen yet which block was just selected, or where a deleted one has left the cursor. Held down or tapped, the
 * key would run through the document, so it counts again once it has rested.
 */
function pauseAfterBlock(): Plugin {
  let restsSince = 0;
  return new Plugin({
    appendTransaction(changes) {
      if (changes.some((change) => change.getMeta('isUnseen'))) restsSince = performance.now();
      return null;
    },
    props: {
      handleDOMEvents: {
        pointerdown() {
          restsSince = 0;
        },
        keydown(view, event) {
          // These may be the first half of Ctrl+Backspace.
          if (/^(Control|Meta|Alt)$/.test(event.key)) return false;
          const isEarly = event.repeat || event.timeStamp - restsSince < PAUSE_MS;
          const isPaused = restsSince > 0 && isEarly && /^(Backspace|Delete)$/.test(event.key);
          if (isPaused) event.preventDefault();
          if (!isPaused) restsSince = 0;
          else if (view.state.selection instanceof NodeSelection) restsSince = event.timeStamp;
          return isPaused;
        },
      },
    },
  });
}

/** From a text or a gap, Backspace and Delete only select the block beside it. Pressed again, they delete it. */
export const selectBeforeDeleting = Extension.create({
  name: 'selectBeforeDeleting',
  addProseMirrorPlugins: () => [cursorPlace(), pauseAfterBlock()],
  addKeyboardShortcuts: () => ({
    Backspace: selectNeighbour(-1),
    'Mod-Backspace': selectNeighbour(-1),
    Delete: selectNeighbour(1),
    'Mod-Delete': selectNeighbour(1),
  }),
});
