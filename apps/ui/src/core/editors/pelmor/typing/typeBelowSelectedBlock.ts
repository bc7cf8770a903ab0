import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { selectPlaceToType } from '../schema/placeToType';
import { isOutsideText } from '../selection/BlockGap';

/** Puts the cursor into an empty paragraph in the gap, or below a block that is selected as a whole. */
export function leaveSelectedBlock(view: EditorView): false {
  const { selection, tr } = view.state;
  if (!isOutsideText(selection)) return false;
  const end = selection.$to.depth > 0 ? selection.$to.after(1) : selection.to;
  view.dispatch(selectPlaceToType(tr, end).scrollIntoView());
  // The letter itself is typed as any other.
  return false;
}

const letter = /^(Dead|Process|.)$/u;
const isCommand = (event: KeyboardEvent): boolean =>
  (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');

/** The framework hears nothing of the events in a block's own parts. */
function watchParts(view: EditorView) {
  const { dom } = view;
  /** Letters for a button of a block would replace what the browser has selected: a block, and all that it finds around it. */
  const keepFromButtons = (event: InputEvent) => {
    const isForButton = event.target instanceof HTMLElement && event.target.matches('button');
    // The block itself may be cut, and another one pasted.
    if (isForButton && !/Cut|Paste/.test(event.inputType)) event.preventDefault();
  };
  /** The code of a linked file takes the focus, but no letters: they go below the link, as after a click beside the code. */
  const leaveLinkedCode = (event: KeyboardEvent) => {
    const code = (event.target as Element).closest('.cm-content[aria-readonly]');
    if (!code || !view.editable || isCommand(event) || !letter.test(event.key)) return;
    const { tr } = view.state;
    tr.doc.forEach((node, pos) => {
      if (view.nodeDOM(pos)?.contains(code)) view.dispatch(selectPlaceToType(tr, pos + node.nodeSize));
    });
    view.focus();
  };
  dom.addEventListener('beforeinput', keepFromButtons, true);
  dom.addEventListener('keydown', leaveLinkedCode, true);
  return {
    destroy() {
      dom.removeEventListener('beforeinput', keepFromButtons, true);
      dom.removeEventListener('keydown', leaveLinkedCode, true);
    },
  };
}

/** Arrow keys, Escape and opening a document may select a whole block. The next letter must not take its place. */
export const typeBelowSelectedBlock = Extension.create({
  name: 'typeBelowSelectedBlock',
  addProseMirrorPlugins: () => [
    new Plugin({
      view: watchParts,
      props: {
        handleKeyDown(view, event) {
          const { key, shiftKey } = event;
          const { selection } = view.state;
          if (!isOutsideText(selection) || isCommand(event)) return false;
          if (letter.test(key)) return leaveSelectedBlock(view);
          // By default, they lead into another block.
          return (shiftKey ? /^(Arrow|Page|Home|End)/ : /^(Home|End)$/).test(key);
        },
        handleDOMEvents: { compositionstart: leaveSelectedBlock },
      },
    }),
  ],
});
