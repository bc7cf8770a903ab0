import { hasUid, restorePreservedNodes, UNDECLARED } from '@pelmor/document';
import { Extension } from '@tiptap/core';

/** With an attribute that it doesn't know, prose is read as source text. */
const PROSE = new Set(['paragraph', 'heading', 'blockquote', 'hardBreak']);

/** Whoever asks the editor for its JSON gets the blocks of disabled plugins, and unknown attributes, as they came in. */
export const documentPreserver = Extension.create({
  name: 'documentPreserver',
  addGlobalAttributes() {
    const nodes = this.extensions.filter(({ type }) => type === 'node').map(({ name }) => name);
    return [
      {
        types: nodes.filter((name) => (hasUid(name) && !PROSE.has(name)) || name === 'tableRow'),
        attributes: {
          [UNDECLARED]: { default: null, rendered: false, keepOnSplit: false, parseHTML: () => null },
        },
      },
    ];
  },
  onBeforeCreate({ editor }) {
    const getJSON = editor.getJSON.bind(editor);
    editor.getJSON = () => restorePreservedNodes(getJSON());
  },
});
