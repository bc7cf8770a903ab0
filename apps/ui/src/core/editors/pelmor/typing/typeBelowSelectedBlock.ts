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
function selectNothingForButton(view: EditorView, { target }: FocusEvent): false {
  const isButton = target instanceof HTMLElement && target.matches('button');
  if (isButton && view.state.selection instanceof NodeSelection) getSelection()?.removeAllRanges();
  return false;
}

/** Arrow keys, Escape and opening a document may select a whole block. The next letter must not take its place. */
export const typeBelowSelectedBlock = Extension.create({
  name: 'typeBelowSelectedBlock',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, event) {
          const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
          if (isCommand) return false;
          const { selection } = view.state;
          if (event.key === 'Enter' && selection instanceof NodeSelection && placesOfDeleted.has(selection)) {
            // By default, Enter makes a line above a first block.
            leaveSelectedBlock(view);
            return true;
          }
          const types = [...event.key].length === 1 || event.key === 'Dead';
          return types && leaveSelectedBlock(view);
        },
        handleDOMEvents: { compositionstart: leaveSelectedBlock, focusin: selectNothingForButton },
      },
    }),
  ],
});
