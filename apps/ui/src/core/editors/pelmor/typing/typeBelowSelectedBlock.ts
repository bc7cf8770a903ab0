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

/** Letters for a button of a block would replace what the browser has selected: a block, and all that it finds around it. */
function keepFromButtons({ dom }: EditorView) {
  const keep = (event: InputEvent) => {
    const isForButton = event.target instanceof HTMLElement && event.target.matches('button');
    // The block itself may be cut, and another one pasted.
    if (isForButton && !/Cut|Paste/.test(event.inputType)) event.preventDefault();
  };
  // The framework hears nothing of a button's events.
  dom.addEventListener('beforeinput', keep, true);
  return { destroy: () => dom.removeEventListener('beforeinput', keep, true) };
}

/** Arrow keys, Escape and opening a document may select a whole block. The next letter must not take its place. */
export const typeBelowSelectedBlock = Extension.create({
  name: 'typeBelowSelectedBlock',
  addProseMirrorPlugins: () => [
    new Plugin({
      view: keepFromButtons,
      props: {
        handleKeyDown(view, event) {
          const { key, shiftKey } = event;
          const { selection } = view.state;
          if (!isOutsideText(selection)) return false;
          const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
          if (isCommand) return false;
          if (/^(Dead|Process|.)$/u.test(key)) return leaveSelectedBlock(view);
          // By default, they lead into another block.
          return (shiftKey ? /^(Arrow|Page|Home|End)/ : /^(Home|End)$/).test(key);
        },
        handleDOMEvents: { compositionstart: leaveSelectedBlock },
      },
    }),
  ],
});
