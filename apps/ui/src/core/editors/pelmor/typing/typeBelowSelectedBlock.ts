import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { blockAtCursor } from '../handle/blockPlaces';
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
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  /** Letters for a button of a block would replace what the browser has selected: a block, and all that it finds around it. */
  const keepFromButtons = (event: InputEvent) => {
    const isForButton = event.target instanceof HTMLElement && event.target.matches('button');
    // The block itself may be cut, and another one pasted.
    if (isForButton && !/Cut|Paste/.test(event.inputType)) event.preventDefault();
  };
  /** The code of a linked file takes the focus, but no letters: they go below the link, as after a click beside the code. */
  const leaveLinkedCode = (event: KeyboardEvent) => {
    const isInCode = (event.target as Element).closest('.cm-content[aria-readonly]');
    if (!isInCode || !view.editable || isCommand(event) || !letter.test(event.key.trim())) return;
    const { tr, doc } = view.state;
    const link = blockAtCursor(view);
    view.dispatch(selectPlaceToType(tr, link + (doc.nodeAt(link)?.nodeSize ?? 0)));
    view.focus();
  };
  view.dom.addEventListener('beforeinput', keepFromButtons, options);
  view.dom.addEventListener('keydown', leaveLinkedCode, options);
  return { destroy: () => listening.abort() };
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
