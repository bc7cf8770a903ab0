import { Extension } from '@tiptap/core';
import { NodeSelection, Plugin, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { placesOfDeleted } from '../selection/placeOfDeleted';

/** Puts the cursor into an empty paragraph below a block that is selected as a whole. */
export function leaveSelectedBlock(view: EditorView): false {
  const { selection, tr, schema } = view.state;
  if (!(selection instanceof NodeSelection) || !selection.node.isBlock) return false;
  const end =
    placesOfDeleted.get(selection) ?? (selection.$to.depth > 0 ? selection.$to.after(1) : selection.to);
  const next = tr.doc.nodeAt(end);
  if (next?.type.name !== 'paragraph' || next.content.size > 0) tr.insert(end, schema.node('paragraph'));
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, end + 1)).scrollIntoView());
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
          const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
          if (isCommand) return false;
          const { selection } = view.state;
          if (selection instanceof NodeSelection && placesOfDeleted.has(selection)) {
            // By default, Enter makes a line above a first block, and the others lead into another request.
            if (event.key === 'Enter') leaveSelectedBlock(view);
            if (/^(Enter|Home|End)$/.test(event.key)) return true;
          }
          const types = [...event.key].length === 1 || event.key === 'Dead';
          return types && leaveSelectedBlock(view);
        },
        handleDOMEvents: { compositionstart: leaveSelectedBlock },
      },
    }),
  ],
});
