import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import { BlockGap } from './BlockGap';

const draw = (className: string, alt: string) => () => Object.assign(new Image(), { className, alt });
const place = draw('ProseMirror-separator absolute', '');
// Screen readers find no text at the cursor.
const line = draw('pelmor-block-gap', 'Between blocks');

/**
 * The browser keeps a selection only where it could show a cursor. Between blocks without text it can't, and at the next key
 * it would go to the first text of the document. An image gives it such a place: without size, or as the line in a gap.
 */
export const cursorPlace = (): Plugin =>
  new Plugin({
    props: {
      decorations({ doc, selection }) {
        if (selection.$to.parent.inlineContent) return null;
        const image = selection instanceof BlockGap ? line : place;
        return DecorationSet.create(doc, [Decoration.widget(selection.to, image, { side: -1 })]);
      },
    },
  });
