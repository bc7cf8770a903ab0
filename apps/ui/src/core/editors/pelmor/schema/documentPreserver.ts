import { restorePreservedNodes } from '@pelmor/document';
import { Extension } from '@tiptap/core';

/** Whoever asks the editor for its JSON gets the blocks of disabled plugins as they came in. */
export const documentPreserver = Extension.create({
  name: 'documentPreserver',
  onBeforeCreate({ editor }) {
    const getJSON = editor.getJSON.bind(editor);
    editor.getJSON = () => restorePreservedNodes(getJSON());
  },
});
